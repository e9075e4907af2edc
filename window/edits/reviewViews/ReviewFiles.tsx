/*
 * Connects a chat's review session with the panel that lists its files. The entries supply the
 * paths that navigation moves through, and the live entries are used to bring the session's record
 * of completed files up to date.
 */
import { useEffect, useMemo } from "react";
import { useSubscribed } from "../../kit";
import { getReviewSession } from "../review/reviewSessions";
import { ReviewChangesSidePanel } from "./ReviewChangesSidePanel";
import { useReviewEntries } from "./useReviewEntries";
import { useReviewedContents } from "./useReviewedContents";
import { useReviewNavigation } from "./useReviewNavigation";

/** The list of a review's files, with its keys. */
export function ReviewFiles({ chatId, embedded }: { chatId: string; embedded?: boolean }) {
  const session = getReviewSession(chatId);
  const { entries, liveReviewEntries } = useReviewEntries(chatId);
  // Keeps the same array until the entries change, so that navigation doesn't get a new list in
  // every render.
  const paths = useMemo(() => entries.map(({ filePath }) => filePath), [entries]);
  const completeByPath = useSubscribed(session.subscribeToCompleteByPath, session.completeByPath);
  const { selectedPath, select, accept } = useReviewNavigation(session, paths);

  useReviewedContents(chatId);
  // Runs after rendering, and again whenever the live entries or the session change.
  useEffect(() => session.reconcileCompleteByPath(liveReviewEntries), [session, liveReviewEntries]);

  return (
    <ReviewChangesSidePanel
      embedded={embedded}
      chatId={chatId}
      selectedPath={selectedPath}
      completeByPath={completeByPath}
      onSelectPath={select}
      onRevertAll={() => session.revertAll()}
      onAcceptAll={() => session.acceptAll()}
      onAcceptFile={accept}
      onRevertFile={(path) => session.revertFile(path)}
      onUndoFile={async (path) => {
        // The file is selected once its undo has finished, and not at all if the undo fails.
        await session.undoFile(path);
        select(path);
      }}
    />
  );
}
