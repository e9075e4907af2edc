import { useEffect, useMemo } from "react";
import { lastReplyOf, type ReviewSnapshotEntry } from "../../../contract";
import { useReview, watchReview } from "../review/reviewChangesStore";
import { isNewFile } from "./describeEntry";

/**
 * A file that the chat has made is new from its first to its last line, so in the chat's review it's a single change. The
 * user may want to revert only some of what the last reply has changed there. This returns these changes, by the file's
 * path. Decisions on them belong to the review of the last reply.
 */
export function useChangesInNewFiles(chatId: string): ReadonlyMap<string, ReviewSnapshotEntry> {
  const reply = lastReplyOf(chatId);
  const ofChat = useReview(chatId, ({ entries }) => entries);
  const ofReply = useReview(reply, ({ entries }) => entries);
  const newFiles = useMemo(
    () => new Set(ofChat.flatMap((entry) => (isNewFile(entry) && !entry.completed ? entry.filePath : []))),
    [ofChat],
  );
  const hasNewFiles = newFiles.size > 0;
  useEffect(() => (hasNewFiles ? watchReview(reply) : undefined), [hasNewFiles, reply]);
  return useMemo(() => {
    const changed = ofReply.filter(
      ({ filePath, baselineExisted, completed, added, removed }) =>
        newFiles.has(filePath) && baselineExisted && !completed && added + removed > 0,
    );
    return new Map(changed.map((entry) => [entry.filePath, entry]));
  }, [newFiles, ofReply]);
}
