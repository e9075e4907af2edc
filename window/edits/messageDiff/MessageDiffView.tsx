import { useEffect, useMemo, useState } from "react";
import { chatStore, useChatStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { WarningIcon } from "../../kit";
import type { MergeRetryRecord } from "../editView/buildMergeRetryPrompt";
import { EditFileList } from "../editView/EditFileList";
import { fileStateStore } from "../fileDiffs/fileStateStore";
import type { FileDiff } from "../fileDiffs/types";
import { buildMessageBlocks, type EditConflict, type MessageBlocks } from "./buildMessageBlocks";
import { createMessageSaveManager } from "./createMessageSaveManager";
import styles from "./MessageDiffView.module.css";

interface MessageDiffViewProps {
  chatId: string;
  messageId: string;
  /** if given, only the edit of this tool call is shown */
  toolCallId?: string | null;
  /** whether the user works in this pane; only then do keyboard shortcuts decide on changes */
  isActive: boolean;
  /** sends the model what was wrong with its edits */
  onRetryPrompt(record: MergeRetryRecord): void;
}

const NO_BLOCKS: MessageBlocks = { blocks: [], conflicts: [] };

/**
 * The edits of one reply, shown in place of the chat. If the user reviews a tool's edit and leaves, the accepted
 * changes answer the tool's permission request.
 */
export function MessageDiffView(props: MessageDiffViewProps) {
  const { chatId, messageId, toolCallId, isActive, onRetryPrompt } = props;
  const version = fileStateStore(({ _version }) => _version);
  const isGenerating = useChatStore(
    () => chatStore.getState().getChatStateBySession(chatId)?.isGenerating ?? false,
  );
  const isHistorical = !chatStore.getState().isMessageLatest(chatId, messageId);
  const state = fileStateStore.getState().getDiffStateByMessage(chatId, messageId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: edits change in place, which only `version` shows
  const diffs = useMemo(() => shownDiffs(state?.fileDiffs ?? [], toolCallId), [state, toolCallId, version]);
  const { blocks, conflicts } = useMessageBlocks(chatId, diffs, isHistorical);
  const saveManager = useMemo(
    () => createMessageSaveManager({ chatId, messageId, toolCallId }),
    [chatId, messageId, toolCallId],
  );
  const saveFileStates = useMemo(
    () => Object.fromEntries(diffs.map(({ diffId, currState }) => [diffId.filepath, currState ?? {}])),
    [diffs],
  );

  return (
    <div className={styles.view}>
      {isHistorical && conflicts.length > 0 && <ConflictBanner conflicts={conflicts} />}
      <EditFileList
        key={`${messageId}:${toolCallId}`}
        blocks={blocks}
        isGenerating={isGenerating}
        isActive={isActive}
        canUndo={Boolean(state?._actionStack.length)}
        fileSaveManager={saveManager}
        saveFileStates={saveFileStates}
        initialBlockOpened={chatStore.getState().getChatStateBySession(chatId)?.openedFileDiff}
        handleRetryPrompt={onRetryPrompt}
        switchToChatView={() =>
          chatStore.getState().updateChatState(
            {
              viewMode: "chat",
              openedMessageInDiffUI: null,
              openedFileDiffToolCallId: null,
              pendingAutoFinalize: toolCallId ? { toolCallId, messageId } : null,
            },
            chatId,
          )
        }
      />
    </div>
  );
}

/**
 * The edits to show, one for each file. If a file has several, the newest is shown, since it has the file's latest
 * text.
 */
function shownDiffs(diffs: readonly FileDiff[], toolCallId?: string | null): FileDiff[] {
  const wanted = toolCallId ? diffs.filter(({ diffId }) => diffId.toolCallId === toolCallId) : diffs;
  return [...new Map(wanted.map((diff) => [diff.diffId.filepath, diff])).values()];
}

function useMessageBlocks(chatId: string, diffs: readonly FileDiff[], isHistorical: boolean): MessageBlocks {
  const [built, setBuilt] = useState(NO_BLOCKS);
  useEffect(() => {
    let isCurrent = true;
    const { getSessionProject } = chatStore.getState();
    const projectPath = getSessionProject(chatId) || fileStateStore.getState()._currentPath;
    mergeUnfinished(chatId, diffs, projectPath);
    void buildMessageBlocks(diffs, projectPath, isHistorical).then((next) => {
      if (isCurrent) setBuilt(next);
    });
    return () => {
      isCurrent = false;
    };
  }, [chatId, diffs, isHistorical]);
  return built;
}

/** Merges the edits whose merge was interrupted. */
function mergeUnfinished(chatId: string, diffs: readonly FileDiff[], projectPath: string | null): void {
  const selectedPaths = chatStore.getState().getChatStateBySession(chatId)?.selectedPaths ?? [];
  for (const { diffId, status, rawSearchReplaceText, fileEditDescription, diffMergeResults } of diffs) {
    const isUnmerged =
      status === "streaming" || (status === "early-exit" && !diffMergeResults?.diffPartsList);
    if (!isUnmerged || !rawSearchReplaceText) continue;
    void fileStateStore
      .getState()
      .mergeFileDiff(
        diffId,
        { textToMerge: rawSearchReplaceText, fileEditDescription },
        { projectPath, selectedPaths },
      )
      .catch(() => {});
  }
}

function ConflictBanner({ conflicts }: { conflicts: readonly EditConflict[] }) {
  const { t } = useTranslation();
  return (
    <div className={styles.conflicts} role="status">
      <strong>
        <WarningIcon size={12} /> {t("chat:merge.conflicts.title", { count: conflicts.length })}
      </strong>
      <div>{t("chat:merge.conflicts.explained")}</div>
    </div>
  );
}
