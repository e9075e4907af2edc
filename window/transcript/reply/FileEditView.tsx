import type { FileEditContent } from "../../../contract";
import { fileDiffKey } from "../../chat";
import { FileDiffRowEntry } from "../../edits";
import { diffKeyOf, findDiffOfFileEdit } from "./editCalls";
import { PreparingEditRow } from "./PreparingEditRow";
import { useReply, useReplyEdits } from "./replyContext";

/** An edit that the reply's text holds. */
export function FileEditView({ content }: { content: FileEditContent }) {
  const { messageId, isLive, isLatest, projectPath } = useReply();
  const { state, fileStatus, toolClaimedDiffKeys } = useReplyEdits();
  const { filepath, toolCallId, editContent } = content;
  const diff = findDiffOfFileEdit(state, content);
  if (toolClaimedDiffKeys.has(diff ? diffKeyOf(diff) : fileDiffKey(filepath, toolCallId))) return null;
  const isWorking = diff ? ["streaming", "merging"].includes(diff.status) : Boolean(editContent?.trim());
  if (isLive && isWorking) return <PreparingEditRow filepath={filepath} />;
  return diff ? (
    <FileDiffRowEntry
      {...fileStatus}
      diff={diff}
      messageId={messageId}
      isLatestMessage={isLatest}
      currentPath={projectPath}
    />
  ) : null;
}
