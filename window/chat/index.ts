export { isEditOrWriteTool } from "../../contract";
export { filterCommands } from "./commands/commandRanking";
export {
  expandCommand,
  expandSlashCommand,
  expandSlashCommandAsync,
  findInvokedSlashCommand,
  formatExpandedCommand,
  isBuiltinCommand,
  isMcpPromptCommand,
  parseSlashInput,
} from "./commands/expandCommand";
export { getPartialCommandAtCursor } from "./commands/partialCommand";
export * from "./commands/skillMentions";
export type { ConversationMutation } from "./history/mutation";
export { historyValuesEqual } from "./history/values";
export { readDraft } from "./input/drafts";
export * from "./input/promptInput";
export {
  type PromptInputStore,
  promptInputStore,
  promptInputStore as usePromptInputStore,
} from "./input/promptInputStore";
export { computeActiveBranchPath } from "./messages/branches";
export { collectEvictedToolCallIds } from "./messages/evictionMarks";
export * from "./messages/fileDiffs";
export * from "./messages/fileEditOutcome";
export * from "./messages/messageKinds";
export type * from "./messages/streamBlocks";
export { isEditToolEvent, payloadToolCallId } from "./messages/toolNames";
export { getUserMessageText, resolveUserMessageVariant } from "./messages/userMessageText";
export {
  type ChatNeeds,
  connectChat,
  type FirstMessage,
  type GroupNamingAgent,
  type ToolCallOfReply,
} from "./needs";
export { chatPersistence } from "./persistence/chatPersistence";
export { type ChatStorage, getChatStorage } from "./persistence/chatStorage";
export { isSameProjectPath, normalizeProjectPath } from "./persistence/projectPath";
export type * from "./persistence/types";
export {
  getChatRegistryStore,
  peekChatRegistryStore,
  toChatRecord,
  useChatRegistry,
  useChatRegistryActions,
  useGetChat,
} from "./registry/chatRegistry";
export type * from "./registry/types";
export type { SelectorStore } from "./selectorStore";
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
  conversationAcknowledger,
  useErrorSessionIds,
  useGeneratingSessionIds,
} from "./store/chatStore";
export type { EvictionReport, EvictionSweep } from "./store/evictionActions";
export type { DiscardedUsage, Finalisation } from "./store/finishActions";
export type { NewAssistantStub } from "./store/stubActions";
export { registerTurnReleaseHold } from "./store/turnRelease";
export type * from "./store/types";
export { updateChatPermissionMode } from "./store/updateChatPermissionMode";
export type { NewUserMessage, UserMessageChange } from "./store/userMessageActions";
export * from "./streams/streamRegistry";
export type { TabStore } from "./tabs/access";
export { peekTabCorrelationId, setTabCorrelationId, takeTabCorrelationId } from "./tabs/correlationIds";
export { TAB_GROUP_COLORS } from "./tabs/groupActions";
export { forgetChatGroup, type GroupMemory, readGroupMemory } from "./tabs/groupMemory";
export * from "./tabs/groupNames";
export * from "./tabs/hooks";
export { isMountedTabStore, tabStoreKeyForPath } from "./tabs/mountedKey";
export { triggerGroupNameGeneration } from "./tabs/nameGroup";
export {
  getCurrentTabStoreActions,
  getMountedTabStoreActions,
  type PublishedTabActions,
} from "./tabs/publishedActions";
export { TabProvider } from "./tabs/TabProvider";
export {
  getDisplayTabTitle,
  getTabsInPane,
  isTabActiveAndFocused,
  paneOf,
  pickActiveTabId,
  resolvePaneId,
} from "./tabs/tabKinds";
export {
  countTabsBeforeGroup,
  isUngroupedTab,
  orderTabIdsByGroups,
  orderVisibleTabIds,
} from "./tabs/tabOrder";
export { acquireTabStore, dropTabStore, ensureTabsRestored } from "./tabs/tabStoreCache";
export type * from "./tabs/types";
export * from "./titles/chatTitles";
