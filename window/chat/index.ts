/**
 * The data of chats, without views.
 *
 * - `store/` contains the window's conversations. All other code changes them through its actions. `persistence/`
 *   stores them with the host.
 * - `registry/` lists a project's chats, `titles/` names them, and `tabs/` contains the project's tabs and their
 *   saved layout.
 * - `input/` contains what the user writes in each chat, and stores it as a draft. `commands/` contains the slash
 *   commands.
 * - `streams/` lists the running requests to models.
 */

export { isEditOrWriteTool } from "../../contract";
export { filterCommands, SURE_MATCH } from "./commands/commandRanking";
export {
  expandSlashCommand,
  findInvokedSlashCommand,
  formatExpandedCommand,
  isBuiltinCommand,
  isMcpPromptCommand,
  parseSlashInput,
  withoutInstructions,
} from "./commands/expandCommand";
export { getPartialCommandAtCursor } from "./commands/partialCommand";
export * from "./commands/skillMentions";
export { dropMessage, messageIdOf, sendMessage } from "./input/drafts";
export { followSentDrafts } from "./input/followSentDrafts";
export * from "./input/promptInput";
export {
  promptInputStore,
  promptInputStore as usePromptInputStore,
} from "./input/promptInputStore";
export * from "./mentions/commitRefs";
export * from "./mentions/mentionTokens";
export { clampTokenLabel } from "./mentions/tokenTexts";
export { computeActiveBranchPath } from "./messages/branches";
export * from "./messages/fileDiffs";
export * from "./messages/fileEditOutcome";
export { cacheMediaObjectUrl, lookupMediaObjectUrl, releaseMediaObjectUrl } from "./messages/mediaObjectUrls";
export * from "./messages/messageKinds";
export { hasOpenCalls } from "./messages/openCalls";
export type * from "./messages/streamBlocks";
export { payloadToolCallId } from "./messages/toolNames";
export { getSentText, getUserMessageText, resolveUserMessageVariant } from "./messages/userMessageText";
export { type ChatNeeds, connectChat } from "./needs";
export { chatPersistence } from "./persistence/chatPersistence";
export { getChatStorage } from "./persistence/chatStorage";
export { isEphemeralChat } from "./persistence/ephemeralChats";
export { isSameProjectPath, normalizeProjectPath } from "./persistence/projectPath";
export type * from "./persistence/types";
export {
  getChatRegistryStore,
  peekChatRegistryStore,
  toChatRecord,
  useChatRegistry,
  useChatRegistryActions,
} from "./registry/chatRegistry";
export type * from "./registry/types";
export { activateSessionInStores } from "./store/activateSession";
export {
  type ApprovedPlan,
  type ChatSessionState,
  DEFAULT_CHAT_STATE,
  type PlanTask,
} from "./store/chatState";
export {
  chatStore,
  chatStore as useChatStore,
  useErrorSessionIds,
  useGeneratingSessionIds,
} from "./store/chatStore";
export { endAbandonedReplies } from "./store/endAbandonedReplies";
export type { Finalisation } from "./store/finishActions";
export type { NewAssistantStub } from "./store/stubActions";
export { registerTurnReleaseHold } from "./store/turnRelease";
export type * from "./store/types";
export { followPermissionModes, updateChatPermissionMode } from "./store/updateChatPermissionMode";
export { storesForStorage } from "./storesForStorage";
export * from "./streams/streamRegistry";
export type { TabStore } from "./tabs/access";
export { peekTabCorrelationId, takeTabCorrelationId } from "./tabs/correlationIds";
export { followRemovedChats } from "./tabs/followRemovedChats";
export { TAB_GROUP_COLORS } from "./tabs/groupActions";
export { forgetChatGroup, type GroupMemory, readGroupMemory } from "./tabs/groupMemory";
export * from "./tabs/groupNames";
export * from "./tabs/hooks";
export { triggerGroupNameGeneration } from "./tabs/nameGroup";
export {
  getCurrentTabStoreActions,
  getMountedTabStoreActions,
} from "./tabs/publishedActions";
export { chatOfTab, shownTabOf } from "./tabs/shownTab";
export { TabProvider } from "./tabs/TabProvider";
export {
  getDisplayTabTitle,
  getTabsInPane,
  paneOf,
} from "./tabs/tabKinds";
export {
  countTabsBeforeGroup,
  isUngroupedTab,
  orderTabIdsByGroups,
} from "./tabs/tabOrder";
export { acquireTabStore, dropTabStore, ensureTabsRestored } from "./tabs/tabStoreCache";
export type * from "./tabs/types";
export * from "./titles/chatTitles";
