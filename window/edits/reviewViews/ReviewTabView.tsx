import { useEffect, useMemo, useState } from "react";
import { chatStore, paneOf, useActiveTabIdByPane, useTabActions, useTabs } from "../../chat";
import { getProjectStoreState, usePaneLayoutStore } from "../../core";
import { useSubscribed } from "../../kit";
import { StreamRenderer } from "../editView/StreamRenderer";
import type { ReviewFileBlock } from "../editView/types";
import type { ReviewSession } from "../review/ReviewSession";
import { NO_ENTRIES, NO_PATHS, useReviewChangesStore } from "../review/reviewChangesStore";
import { getReviewSession } from "../review/reviewSessions";
import { snapshotHost } from "../review/snapshotHost";
import { ReviewFiles } from "./ReviewFiles";
import styles from "./ReviewTabView.module.css";
import { useReviewListPlace } from "./reviewListPlace";
import { useReviewedContents } from "./useReviewedContents";

interface ReviewTabViewProps {
  chatId: string;
  /** the user leaves the review */
  onExit(): void;
}

/** The review of everything that a chat changed. */
export function ReviewTabView({ chatId, onExit }: ReviewTabViewProps) {
  const session = getReviewSession(chatId);
  const { handleFileOpened } = useTabActions();
  const frozen = useSubscribed(session.subscribeToFrozen, session.frozen);
  const counts = useSubscribed(session.subscribeToDecisionCounts, session.getDecisionCounts());
  const blocks = useMemo(() => [...frozen.values()].map(toBlock), [frozen]);
  const isLoading = useReviewedFiles(chatId, session, blocks.length > 0);
  const isAnyExpanded = useAnyExpanded(session, frozen);

  const isShown = useIsReviewShown(chatId);
  const { isInSidePanel } = useReviewListPlace();
  return (
    <div className={styles.tab}>
      {isShown && !isInSidePanel && <ReviewFiles key={chatId} chatId={chatId} />}
      <div className={styles.changes}>
        <StreamRenderer
          isReviewMode
          key={chatId}
          blocks={blocks}
          fileSaveManager={session}
          saveFileStates={useSubscribed(session.subscribeToSaveFileStates, session.getSaveFileStates())}
          canUndo={useSubscribed(session.subscribeToCanUndo, session.canUndo())}
          isActive={isShown}
          switchToChatView={onExit}
          reviewAcceptedCount={counts.accepted}
          reviewRevertedCount={counts.reverted}
          reviewDiffStyle={useSubscribed(session.subscribeToDiffStyle, session.getDiffStyle())}
          reviewWordWrap={useSubscribed(session.subscribeToWordWrap, session.getWordWrap())}
          onReviewDiffStyleChange={(style) => session.setDiffStyle(style)}
          onReviewWordWrapChange={(isWrapping) => session.setWordWrap(isWrapping)}
          allCollapsed={!isAnyExpanded}
          onToggleCollapseAll={() => session.setCollapsedAll(isAnyExpanded)}
          reviewLoading={isLoading}
          getInitialScrollTop={() => session.getLastScrollTop()}
          onScrollChange={(scrollTop) => session.setLastScrollTop(scrollTop)}
          onOpenFile={(path, lineNumber) =>
            void handleFileOpened(path, chatId, { placement: "end-of-group", lineNumber, focus: true })
          }
          onRequestFileRevert={(path) => session.revertFile(path)}
          onRequestFileAccept={(path) => session.acceptFile(path)}
          onRequestFileUndo={(path) => session.undoFile(path)}
          onReviewLineDecisionApplied={(path, content, mapping) =>
            session.writeMerged(path, content, mapping)
          }
          onReviewFileAccepted={(path) => session.notifyFileAccepted(path)}
          getInitialCollapsed={(path) => session.getCollapsed(path)}
          onCollapseChange={(path, isCollapsed) => session.setCollapsed(path, isCollapsed)}
          subscribeToCollapseAll={session.subscribeToCollapseAll}
          subscribeToCollapsedByPath={session.subscribeToCollapsedByPath}
        />
      </div>
    </div>
  );
}

const toBlock = (
  { filePath, baselineContent, baselineExisted, currentContent }: FrozenEntry,
  order: number,
): ReviewFileBlock => ({
  filename: filePath,
  state: "done",
  content: "",
  order,
  originalContent: baselineContent,
  result: currentContent ?? "",
  mergeResponse: currentContent ?? "",
  errors: [],
  isNewFile: !baselineExisted,
  isGone: currentContent === null,
});
type FrozenEntry = ReviewSession["frozen"] extends ReadonlyMap<string, infer Entry> ? Entry : never;

/** Keeps the session's files those of the host for as long as the view is there; tells whether they are awaited. */
function useReviewedFiles(chatId: string, session: ReviewSession, hasBlocks: boolean): boolean {
  const entries = useReviewChangesStore(({ byChatId }) => byChatId.get(chatId) ?? NO_ENTRIES);
  const knownPaths = useReviewChangesStore(
    ({ knownPathsByChatId }) => knownPathsByChatId.get(chatId) ?? NO_PATHS,
  );
  const isLoaded = useReviewChangesStore(({ loadedChatIds }) => loadedChatIds.has(chatId));
  const tabs = useTabs();
  const tabProject = tabs.find(({ type, chatId: id }) => type === "review" && id === chatId)?.projectPath;
  const projectDir =
    tabProject ||
    chatStore.getState().getSessionProject(chatId) ||
    getProjectStoreState()?.currentProjectPath ||
    "";

  useReviewedContents(chatId);

  useEffect(() => {
    session.setProjectDir(projectDir);
    const { startWatch, stopWatch } = snapshotHost();
    const ignore = () => {};
    startWatch({ chatId, projectDir: projectDir || undefined }).catch(ignore);
    return () => void stopWatch({ chatId }).catch(ignore);
  }, [session, chatId, projectDir]);

  useEffect(() => {
    if (isLoaded) session.reconcileFrozen(entries, knownPaths);
  }, [session, isLoaded, entries, knownPaths]);
  return !isLoaded || (entries.length > 0 && !hasBlocks);
}

/** Hidden reviews stay mounted; keys are for what the user sees and works in. */
function useIsReviewShown(chatId: string): boolean {
  const tab = useTabs().find(({ type, chatId: id }) => type === "review" && id === chatId);
  const activeTabs = useActiveTabIdByPane();
  const activePaneId = usePaneLayoutStore((layout) => layout.activePaneId);
  if (!tab) return false;
  const paneId = paneOf(tab);
  return activeTabs[paneId] === tab.id && (!activePaneId || activePaneId === paneId);
}

function useAnyExpanded(session: ReviewSession, frozen: ReviewSession["frozen"]): boolean {
  const [isAnyExpanded, setAnyExpanded] = useState(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other files, another answer
  useEffect(() => {
    const update = () => setAnyExpanded(session.areAnyExpanded());
    update();
    const stops = [session.subscribeToCollapseAll(update), session.subscribeToCollapsedByPath(update)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [session, frozen]);
  return isAnyExpanded;
}
