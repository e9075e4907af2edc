export { isKeepAliveEvent } from "./chatData/isKeepAliveEvent";
export * from "./chatData/mediaObjectUrls";
export { CodeBlockView, type CodeBlockViewProps } from "./codeView/CodeBlockView";
export * from "./codeView/languages";
export { sanitizeHighlightedHtml } from "./codeView/sanitizeHighlightedHtml";
export { splitLines } from "./codeView/splitLines";
export * from "./diffParts/countDiffLineChanges";
export * from "./diffParts/diffParts";
export { diffTexts } from "./diffParts/diffTexts";
export { DiffView, type DiffViewProps } from "./diffView/DiffView";
export type { DiffHunk } from "./diffView/diffBlocks";
export { DiffHighlighterProvider } from "./diffView/highlighting/DiffHighlighterProvider";
export type { MergeRetryRecord } from "./editView/buildMergeRetryPrompt";
export type { ReviewFileBlock, SaveManager } from "./editView/types";
export { editedFilePath } from "./fileDiffs/editedFilePath";
export { fileStateStore, fileStateStore as useFileStateStore } from "./fileDiffs/fileStateStore";
export * from "./fileDiffs/types";
export { connectEdits, type EditsNeeds } from "./needs";
export { type DecisionCounts, type DiffStyle, ReviewSession } from "./review/ReviewSession";
export {
  clearCompletedReviewSnapshots,
  useReviewChangesStore,
  useReviewSnapshotEntries,
} from "./review/reviewChangesStore";
export { disposeReviewSession, findReviewSession, getReviewSession } from "./review/reviewSessions";
export { FolderView } from "./reviewViews/FolderView";
export { ReviewChangesButton } from "./reviewViews/ReviewChangesButton";
export { useReviewListPlace } from "./reviewViews/reviewListPlace";
export { BulkFileActionsBar } from "./rows/BulkFileActionsBar";
export { FileDiffRow, type FileDiffRowProps } from "./rows/FileDiffRow";
export { FileDiffRowEntry, type FileDiffRowsProps } from "./rows/FileDiffRowEntry";
export { handleFileDiffRowAction } from "./rows/fileDiffRowActions";
export { FILE_EDIT_OUTCOME_TOOLTIPS } from "./rows/fileEditOutcomes";
export { toDisplayText } from "./rows/toDisplayText";
export { UnshownFileDiffRows, unshownFileDiffs } from "./rows/UnshownFileDiffRows";
export { type FileStatusDisplay, useFileStatusDisplay } from "./rows/useFileStatusDisplay";
export { DiffSaveManager } from "./saving/DiffSaveManager";
export * from "./saving/saveActions";
export { parseSearchReplaceBlocks } from "./searchReplace/parsePairs";
export * from "./searchReplace/types";
export { editsForChat, editsForNotices } from "./servicesBelow";
export { TERMINAL_TASK_STATUSES, useTaskRegistryStore } from "./tasks/taskRegistryStore";
export * from "./views";
