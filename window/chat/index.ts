import type { ReactNode } from "react";
import type { WorkspaceMode } from "../../contract";
import { notBuilt } from "./notBuilt";
import type { SelectorStore } from "./selectorStore";
import type { Tab, TabActions, TabGroup, TabStoreState, TabType } from "./tabs/types";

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
export { isEditOrWriteTool, isEditToolEvent, payloadToolCallId, toolBaseName } from "./messages/toolNames";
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
export {
  getCurrentTabStoreActions,
  getMountedTabStoreActions,
  type PublishedTabActions,
} from "./tabs/publishedActions";
export type * from "./tabs/types";
export * from "./titles/chatTitles";

// Tabs

export type TabStore = SelectorStore<TabStoreState>;
export const TabProvider =
  notBuilt<(props: { currentPath: string | null; children?: ReactNode }) => ReactNode>("TabProvider");
export const useTabActions = notBuilt<() => TabActions>("useTabActions");
export const useTabStore =
  notBuilt<<Slice>(selector: (state: TabStoreState) => Slice) => Slice>("useTabStore");
export const useTabStoreContext = notBuilt<() => TabStore>("useTabStoreContext");
export const useTabs = notBuilt<() => Tab[]>("useTabs");
export const useTabGroups = notBuilt<() => TabGroup[]>("useTabGroups");
export const useActiveTabId = notBuilt<() => string | null>("useActiveTabId");
export const useActiveTabIdByPane = notBuilt<() => Record<string, string | null>>("useActiveTabIdByPane");
export const useUnsavedFiles = notBuilt<() => ReadonlySet<string>>("useUnsavedFiles");
export const useIsWaitingForInitialChat = notBuilt<() => boolean>("useIsWaitingForInitialChat");
export const useDockedBrowserTabs = notBuilt<() => Record<string, string>>("useDockedBrowserTabs");
export const useTabWorkspaceMode = notBuilt<() => WorkspaceMode>("useTabWorkspaceMode");
export const acquireTabStore =
  notBuilt<(projectPath: string | null, mode?: WorkspaceMode) => TabStore>("acquireTabStore");
export const dropTabStore = notBuilt<(projectPath: string) => boolean>("dropTabStore");
export const ensureTabsRestored = notBuilt<(store: TabStore) => Promise<void>>("ensureTabsRestored");
export const takeTabCorrelationId = notBuilt<(tabId: string) => string | undefined>("takeTabCorrelationId");
export const orderTabIdsByGroups =
  notBuilt<(tabs: readonly Tab[], groups: readonly TabGroup[]) => string[]>("orderTabIdsByGroups");
export const countTabsBeforeGroup =
  notBuilt<(tabs: readonly Tab[], groups: readonly TabGroup[], groupId: string) => number>(
    "countTabsBeforeGroup",
  );
export const isUngroupedTab =
  notBuilt<(tab: Tab, groupIds: ReadonlySet<string>) => boolean>("isUngroupedTab");
export const getDisplayTabTitle = notBuilt<(title: string, type: TabType) => string>("getDisplayTabTitle");
export const getDisplayGroupName = notBuilt<(name: string) => string>("getDisplayGroupName");
export const getEditableGroupName = notBuilt<(name: string) => string>("getEditableGroupName");
export const triggerGroupNameGeneration = notBuilt<
  (groupId: string, titles: string[], getState: () => TabStoreState) => void
>("triggerGroupNameGeneration");

export const GROUP_NAME_PLACEHOLDER = "Naming...";
