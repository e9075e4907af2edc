/*
 * Offers the actions that fit the chat's state. While an answer is generated or still being
 * revealed, there's a stop button, joined in agentic mode by one that queues the text. Otherwise
 * there's a send button, next to a stop button if background agents are counted. Sending and
 * queueing share one handler, and both stop buttons share another.
 */
import { raise } from "../../bridge";
import { useCurrentProjectPath } from "../../core";
import { useTranslation } from "../../i18n";
import { ArrowUpIcon, ClockIcon, StopIcon } from "../../kit";
import { REVEAL_SKIP_EVENT, useIsRevealing, useSessionIsGeneratingSelector } from "../../transcript";
import { useComposer } from "../chatInput/composerContext";
import { useComposerState } from "../chatInput/composerStore";
import { useHasContent, usePromptField } from "../chatInput/promptFields";
import { isWaitingForLocalEngine } from "../models/chatModels";
import { submitChatInput } from "../send/submitChatInput";
import { abortSessionWorkflow } from "../stop/abortSessionWorkflow";
import { useBackgroundAgentCount } from "../stop/backgroundAgents";
import { ControlButton } from "./ControlButton";
import styles from "./SendArea.module.css";

/** The buttons to send, queue or stop, depending on the chat's state. */
export function SendArea() {
  const { t } = useTranslation();
  const { chatId, editor } = useComposer();
  const workflowMode = usePromptField(chatId, "workflowMode");
  const hasText = useHasContent(chatId);
  const isGenerating = useSessionIsGeneratingSelector();
  // `useIsRevealing` stands first, since `||` would skip the hook during generation if the two
  // were swapped, and React needs the same hooks in each render. The same goes for `useCanSend`
  // below.
  const isBusy = useIsRevealing(chatId) || isGenerating;
  const agents = useBackgroundAgentCount(chatId);
  const canSend = useCanSend(chatId) && hasText;
  const send = () => void submitChatInput(chatId, editor.current);
  // Covers both halves of `isBusy`: the event is meant for the reveal, the abort for the workflow
  // behind it.
  const stop = () => {
    raise(REVEAL_SKIP_EVENT, { chatId });
    void abortSessionWorkflow(chatId);
  };

  if (isBusy)
    return (
      <>
        <ControlButton
          look="round"
          className={styles.stop}
          label={t("chat:input.stopButton")}
          tooltip={t("common:buttons.stop")}
          data-testid="stop-button"
          onClick={stop}
        >
          <StopIcon size={12} fill="currentColor" />
        </ControlButton>
        {workflowMode === "agentic" && (
          <ControlButton
            look="round"
            label={t("chat:input.queueMessage")}
            tooltip={t("chat:input.queueMessage")}
            data-testid="queue-send-button"
            isDisabled={!hasText}
            onClick={send}
          >
            <ClockIcon size={16} />
          </ControlButton>
        )}
      </>
    );

  return (
    <>
      {agents > 0 && (
        <ControlButton
          look="round"
          className={styles.stop}
          label={t("chat:input.stopBackgroundSubagentsAria")}
          tooltip={t("chat:input.stopBackgroundSubagents", { count: agents })}
          onClick={stop}
        >
          <StopIcon size={12} fill="currentColor" />
        </ControlButton>
      )}
      <ControlButton
        look="round"
        className={styles.send}
        label={t("chat:input.sendButton")}
        tooltip={t("common:buttons.send")}
        data-companion-target="send-button"
        isDisabled={!canSend}
        onClick={send}
      >
        <ArrowUpIcon size={18} />
      </ControlButton>
    </>
  );
}

/**
 * Holds the conditions besides text: an open project, a preset, no wait for a local engine and no
 * upload. One entry left in `uploads` is enough to block sending.
 */
function useCanSend(chatId: string): boolean {
  const { models } = useComposer();
  const isUploading = useComposerState(chatId, "uploads").length > 0;
  const hasProject = Boolean(useCurrentProjectPath());
  return hasProject && models.effectivePreset !== null && !isWaitingForLocalEngine(models) && !isUploading;
}
