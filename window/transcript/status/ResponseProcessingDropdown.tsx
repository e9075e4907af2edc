/*
 * Draws the header above a reply and, when files were selected for it, a foldable summary of that
 * selection. `useHeaderState` reduces the chat's live fields and the message data to one of three
 * states, which picks the icon and the text. After the work is done, the header remains only if
 * there is a selection to show.
 */
import { useState } from "react";
import type { AssistantMessageData } from "../../../contract";
import { useChatStore } from "../../chat";
import { useGlobalStore } from "../../core";
import { useTranslation } from "../../i18n";
import { CheckIcon, ChevronDownIcon, Spinner } from "../../kit";
import { useChatField } from "../chatContext/chatSelectors";
import { AnimatedEllipsis } from "./AnimatedEllipsis";
import { FileSelectionSummary } from "./FileSelectionSummary";
import styles from "./TurnStatus.module.css";

interface ResponseProcessingDropdownProps {
  chatId: string;
  messageId: string;
}

/**
 * `done` means that this header has no progress to show. The chat itself may still be generating,
 * for example while the reply's text arrives.
 */
type State = "processing" | "file-select" | "done";

/** Shown above a reply: the steps before its first words, and the files that were chosen for it. */
export function ResponseProcessingDropdown({ chatId, messageId }: ResponseProcessingDropdownProps) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(true);
  const data = useChatStore(
    (state) => state.getMessage(chatId, messageId)?.messageData as AssistantMessageData | undefined,
  );
  const isLatest = useChatStore((state) => state.isMessageLatest(chatId, messageId));
  const state = useHeaderState(chatId, data, isLatest);
  const helper = useGlobalStore(({ selectedMergeModelPreset }) => selectedMergeModelPreset);
  // The message may not be in the store. The return comes after the hooks, so that their order
  // doesn't change once it is there.
  if (!data) return null;

  const { fileSelectData } = data;
  const thoughts = fileSelectData?.thoughtProcess ?? [];
  const files = fileSelectData?.filesSelected ?? [];
  const hasSelection = thoughts.length > 0 || files.length > 0;
  const isActive = state !== "done";
  // Because of this return, `done` always comes with a selection below, and `summary` is then a
  // text and not `false`.
  if (!hasSelection && !isActive) return null;

  const summary = hasSelection && t("chat:responseProcessingDropdown.selectedFiles", { count: files.length });
  const text = {
    processing: t("chat:processing.processing"),
    "file-select": t("chat:processing.selectingFiles_2"),
    done: summary,
  }[state];

  // The button carries `aria-expanded` only if there is something to unfold. Without a selection,
  // a click still flips `isOpen`, but nothing is drawn for it.
  return (
    <div data-component="ResponseProcessingDropdown" data-session-id={chatId} data-message-id={messageId}>
      <button
        type="button"
        className={styles.header}
        data-active={isActive || undefined}
        aria-expanded={hasSelection ? isOpen : undefined}
        onClick={() => setOpen(!isOpen)}
      >
        {isActive ? <Spinner size={13} /> : <CheckIcon size={13} />}
        <span>
          {text}
          {isActive && <AnimatedEllipsis />}
        </span>
        {hasSelection && (
          <>
            <span className={styles.model}>
              {fileSelectData?.modelUsed || (helper?.displayName ?? helper?.model)}
            </span>
            <ChevronDownIcon size={14} className={styles.chevron} />
          </>
        )}
      </button>
      {isOpen && hasSelection && (
        <FileSelectionSummary thoughts={thoughts} files={files} isActive={isActive} />
      )}
    </div>
  );
}

/**
 * Works out the state from the chat's fields, which belong to the whole chat, and from the
 * message, which tells whether they concern this reply.
 */
function useHeaderState(chatId: string, data: AssistantMessageData | undefined, isLatest: boolean): State {
  const isGenerating = useChatField(chatId, "isGenerating");
  const isSelecting = useChatField(chatId, "autoSelectRunning");
  const isCompacting = useChatField(chatId, "contextCompacting");
  const rateLimitWait = useChatField(chatId, "rateLimitWait");
  const retryWait = useChatField(chatId, "transientRetryWait");
  // `isGenerating` is true for the chat as a whole, so older replies are ruled out by `isLatest`,
  // and a reply that has ended by its stop reason.
  const isLive = isGenerating && isLatest && !data?.stopReason;
  // Compacting, both kinds of wait and the first response content each end the progress display,
  // even while the reply is live. This check comes before `isSelecting`, so a selection during a
  // retry wait gives `done`.
  if (!isLive || isCompacting || rateLimitWait || retryWait || data?.responseContent?.length) return "done";
  return isSelecting ? "file-select" : "processing";
}
