import type { FileEditContent } from "../../../contract";
import { fileDiffKey, isLegacyToolCallId, toProjectRelativePath } from "../../chat";
import { FileDiffRowEntry, fileStateStore, type MessageDiffState } from "../../edits";
import { useTranslation } from "../../i18n";
import { diffKeyOf, findDiffOfFileEdit } from "./editCalls";
import styles from "./FileEditView.module.css";
import { PreparingEditRow } from "./PreparingEditRow";
import { useReply, useReplyEdits } from "./replyContext";

/** Stands for an edit that is no longer kept, because a later reply has edited the same file. */
function ReplacedEdit({ filepath, toolCallId }: Pick<FileEditContent, "filepath" | "toolCallId">) {
  const { t } = useTranslation();
  const { chatId, messageId, projectPath } = useReply();
  const replies =
    fileStateStore.getState().getDiffStatesByChat(chatId) ?? new Map<string, MessageDiffState>();
  const isReplaced =
    (!toolCallId || isLegacyToolCallId(toolCallId)) &&
    [...replies].some(([id, state]) => id !== messageId && findDiffOfFileEdit(state, { filepath }));
  if (!isReplaced) return null;
  return (
    <div className={styles.replaced}>
      <span>{toProjectRelativePath(filepath, projectPath)}</span> {t("chat:fileEdit.replacedLater")}
    </div>
  );
}

/** An edit that is part of the reply's text. */
export function FileEditView({ content }: { content: FileEditContent }) {
  const { messageId, isLive, isLatest, projectPath } = useReply();
  const { state, fileStatus, toolClaimedDiffKeys } = useReplyEdits();
  const { filepath, toolCallId, editContent } = content;
  const diff = findDiffOfFileEdit(state, content);
  if (toolClaimedDiffKeys.has(diff ? diffKeyOf(diff) : fileDiffKey(filepath, toolCallId))) return null;
  // Without a diff, the edit has just begun, unless it belongs to a tool call, which has a row of its own.
  const isBegun = !toolCallId && Boolean(editContent?.trim());
  const isWorking = diff ? ["streaming", "merging"].includes(diff.status) : isBegun;
  if (isLive && isWorking) return <PreparingEditRow filepath={filepath} />;
  if (!diff) return <ReplacedEdit filepath={filepath} toolCallId={toolCallId} />;
  return (
    <FileDiffRowEntry
      {...fileStatus}
      diff={diff}
      messageId={messageId}
      isLatestMessage={isLatest}
      currentPath={projectPath}
    />
  );
}
