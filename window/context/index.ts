/**
 * Builds a chat's requests to models and sends them (`client/`). `PromptBuilder` writes the shown branch in a format
 * that doesn't depend on the provider. It stores what it built for each message object, so only changed messages cost
 * time. Therefore always pass the store's own messages, never copies.
 *
 * When a chat becomes too long for its model, `compaction/` writes summaries: of older turns as a separate message,
 * or of the older part of one long reply. The summarised messages stay in the chat and are only left out of requests.
 * While a turn is running, the host writes the summaries, and `keepRunSummary` stores them.
 */

export { formatTokenCount } from "../catalogue";
export { estimateTokensForTextCached } from "./budget/hostEstimates";
export { estimateImageTokens } from "./budget/imageEstimates";
export { estimateTokensForProvider } from "./budget/textEstimates";
export type * from "./budget/types";
export * from "./budget/userText";
export * from "./client/admission/chatTurnReservation";
export * from "./client/admission/submissionErrors";
export type * from "./client/admission/types";
export { buildProviderErrorNotice, translateFailure } from "./client/errors/buildProviderErrorNotice";
export {
  classifySubscriptionError,
  isConnectionErrorText,
  isContextWindowExceededError,
  isRegionBlockedError,
  isRequestTooLargeError,
  isTransientNetworkError,
  isVerbatimErrorText,
} from "./client/errors/errorKinds";
export {
  extractProviderErrorMessage,
  splitAttemptsSuffix,
  statusCodeInText,
} from "./client/errors/providerWords";
export type * from "./client/errors/types";
export { smallWindowWarning } from "./client/errors/windowNotice";
export * from "./client/inlineSkillEvents";
export { useRemoteSessionStore } from "./client/remoteSession/remoteSessionStore";
export type * from "./client/remoteSession/types";
export * from "./client/request/chatStateAdapters";
export { extractFilePathsFromText } from "./client/request/filePathsInText";
export { buildRequestLLMExtras } from "./client/request/requestExtras";
export { startLLMRequest } from "./client/request/startLLMRequest";
export type * from "./client/request/types";
export { pendingPermissions } from "./client/steering/pendingPermissions";
export * from "./client/steering/queue";
export { sendAllQueuedNow, sendQueuedNow } from "./client/steering/sendNow";
export {
  releaseUnappliedSteers,
  type SteeredMessage,
  steerInOrder,
  steerQueuedIntoTurn,
  takeAppliedInjections,
} from "./client/steering/steer";
export { reclaimQueuedIntoComposer, withdrawQueuedMessage } from "./client/steering/takeBack";
export { resolveCompactTarget } from "./compaction/intraTurn/resolveCompactTarget";
export { newsIn, newsOfCall } from "./compaction/registry/takenBack";
export {
  runHousekeepingCompaction,
  runInterTurnCompaction,
  runIntraTurnCompaction,
} from "./compaction/runCompaction";
export { keepRunSummary } from "./compaction/runners/keepRunSummary";
export { stopCompacting } from "./compaction/runners/whileCompacting";
export { resolveCompactionModelPreset } from "./compaction/summarizer/chooseCompactionModel";
export type * from "./compaction/types";
export { contextForChat } from "./contextForChat";
export { getHelperBeside, getHelperModel } from "./helperModel";
export { findLabelledModel, modelLabelForSession } from "./modelLabels";
export { type ContextNeeds, connectContext, type EditOutcome } from "./needs";
export { createPacer, mapInSlices } from "./pacing";
export { attachedFileRefTag, inlineAttachedFileText } from "./prompt/attachments/attachedFileTags";
export { attachmentToContentBlocks } from "./prompt/attachments/attachmentBlocks";
export { extractedAttachmentText } from "./prompt/attachments/extractedText";
export { imageDataUrlToBlock } from "./prompt/attachments/imageBlocks";
export { inOneLine } from "./prompt/attachments/promptPaths";
export type * from "./prompt/attachments/types";
export { type DbConnectionSettings, type DbState, useDbSettingsStore } from "./prompt/dbSettingsStore";
export { isReminderHeld, remindersBefore } from "./prompt/history/heldReminder";
export { asRequest, openRequestIds } from "./prompt/history/openRequests";
export { PromptBuilder } from "./prompt/PromptBuilder";
export { buildDocsIndexSection } from "./prompt/system/docsIndexSection";
export { buildGitStatusSection } from "./prompt/system/gitStatusSection";
export { MAIN_PROMPT_TEMPLATE } from "./prompt/system/mainPromptTemplate";
export { listProjectFilePaths, projectFolderName } from "./prompt/system/projectFiles";
export { projectSkillsDir } from "./prompt/system/skillsFolders";
export type * from "./prompt/types";
export { FILE_SELECTION_TEMPLATE } from "./prompt/utility/fileSelectionTemplate";
export { joinWithReminders, noteRemindersTold, withReminders } from "./reminders";
export {
  describeKeptVersions,
  describeReplacedCommands,
  describeReplacedReplies,
  filesOfReplacedReplies,
} from "./replacedReplies";
export * from "./tools/chatFolders";
export { isExplorationToolName } from "./tools/explorationTools";
export * from "./tools/replySegments";
export { isReviewedEditResult, reviewedEditResult } from "./tools/reviewedEdits";
export * from "./tools/ToolCallClassifier";
export { toolErrorMessage } from "./tools/toolErrors";
export * from "./tools/touchedPaths";
