import type { ReactNode } from "react";
import type { StoreApi, UseBoundStore } from "zustand";
import type {
  AssistantMessageData,
  ChatMessage,
  ConversationSnapshot,
  PermissionMode,
  SlashCommand,
  UserMessageData,
  WorkspaceMode,
} from "../../contract";
import type { PromptInput, PromptInputStore } from "./input/promptInputStore";
import { notBuilt } from "./notBuilt";
import type { ChatStorage } from "./persistence/chatStorage";
import type { ChatPersistence } from "./persistence/types";
import type { ChatRecord, ChatRegistry } from "./registry/chatRegistry";
import type { ChatStore } from "./store/types";
import type { Tab, TabActions, TabGroup, TabStoreState, TabType } from "./tabs/types";

export type { ConversationMutation } from "./history/mutation";
export type * from "./input/promptInputStore";
export type * from "./messages/streamBlocks";
export type { ChatStorage } from "./persistence/chatStorage";
export type * from "./persistence/types";
export type * from "./registry/chatRegistry";
export type { NewAssistantStub } from "./store/assistantActions";
export {
  type ApprovedPlan,
  type ChatSessionState,
  DEFAULT_CHAT_STATE,
  type PlanTask,
} from "./store/chatState";
export type { EvictionReport, EvictionSweep } from "./store/evictionActions";
export type { DiscardedUsage, Finalisation } from "./store/finishActions";
export type * from "./store/types";
export type { NewUserMessage, UserMessageChange } from "./store/userMessageActions";
export {
  LIVE_STREAM_STATUSES,
  type NewStream,
  type StreamMeta,
  type StreamPatch,
  type StreamRegistry,
  type StreamRegistryEntry,
  type StreamRegistryEvent,
  type StreamStatus,
  streamRegistry,
} from "./streams/streamRegistry";
export type * from "./tabs/types";

/** A store with field-wise subscriptions: `subscribe(selector, listener, { equalityFn })`. */
export type SelectorStore<State> = Omit<UseBoundStore<StoreApi<State>>, "subscribe"> & {
  subscribe: {
    (listener: (state: State, previous: State) => void): () => void;
    <Slice>(
      selector: (state: State) => Slice,
      listener: (slice: Slice, previous: Slice) => void,
      options?: { equalityFn?: (a: Slice, b: Slice) => boolean; fireImmediately?: boolean },
    ): () => void;
  };
};

// Conversations

/** Both names are the one store; a view calls it as a hook with a selector. */
export const useChatStore = notBuilt<SelectorStore<ChatStore>>("useChatStore");
export const chatStore = useChatStore;
export const useGeneratingSessionIds = notBuilt<() => string[]>("useGeneratingSessionIds");
export const useErrorSessionIds = notBuilt<() => string[]>("useErrorSessionIds");
export const isCompactMessage = notBuilt<(message: ChatMessage) => boolean>("isCompactMessage");
export const computeActiveBranchPath =
  notBuilt<(messages: readonly ChatMessage[], selections: Record<string, string>) => string[]>(
    "computeActiveBranchPath",
  );
export const resolveUserMessageVariant =
  notBuilt<(data: UserMessageData, variantKey?: string) => UserMessageData>("resolveUserMessageVariant");
export const updateChatPermissionMode =
  notBuilt<
    (change: {
      chatId: string;
      projectPath: string;
      mode: PermissionMode;
      /** also the mode of new chats from now on */
      remember?: boolean;
    }) => Promise<{ success: boolean; previousMode: PermissionMode }>
  >("updateChatPermissionMode");
/** makes the chat the active one of the chat store and the composer */
export const activateSessionInStores =
  notBuilt<(sessionId: string | null | undefined) => void>("activateSessionInStores");
/** the release of the turn waits for the promise, 15 s at most */
export const registerTurnReleaseHold =
  notBuilt<(turnToken: string, promise: Promise<unknown>) => void>("registerTurnReleaseHold");
export const conversationAcknowledger =
  notBuilt<(projectPath: string, chatId: string) => (snapshot: ConversationSnapshot) => void>(
    "conversationAcknowledger",
  );

// Storage

export const chatPersistence = notBuilt<ChatPersistence>("chatPersistence");
export const getChatStorage = notBuilt<(projectPath: string) => ChatStorage>("getChatStorage");
export const normalizeProjectPath = notBuilt<(path: string) => string>("normalizeProjectPath");
export const isSameProjectPath =
  notBuilt<(a: string | null | undefined, b: string | null | undefined) => boolean>("isSameProjectPath");

export const getChatRegistryStore =
  notBuilt<(projectPath?: string) => StoreApi<ChatRegistry>>("getChatRegistryStore");
export const peekChatRegistryStore =
  notBuilt<(projectPath: string) => StoreApi<ChatRegistry> | null>("peekChatRegistryStore");
export const useChatRegistry =
  notBuilt<<Slice>(selector: (registry: ChatRegistry) => Slice, projectPath?: string) => Slice>(
    "useChatRegistry",
  );
export const useChatRegistryActions =
  notBuilt<
    (projectPath?: string) => Omit<ChatRegistry, "chatsById" | "pagination" | "listActive" | "listInactive">
  >("useChatRegistryActions");
export const useGetChat =
  notBuilt<(projectPath?: string) => (chatId: string) => ChatRecord | undefined>("useGetChat");

// Replies and their file diffs

interface DiffOfCall {
  diffId: { filepath: string; toolCallId?: string };
}
export const normalizeDiffPath =
  notBuilt<(path: string | null | undefined, foldCase?: boolean) => string>("normalizeDiffPath");
export const fileDiffKey = notBuilt<(filepath: string, toolCallId?: string | null) => string>("fileDiffKey");
export const legacyToolCallId =
  notBuilt<(messageId: string, filepath: string, sequence: number) => string>("legacyToolCallId");
export const isLegacyToolCallId = notBuilt<(id: unknown) => boolean>("isLegacyToolCallId");
export const findFileDiffForToolCall =
  notBuilt<
    <Diff extends DiffOfCall>(
      messageDiffs: { fileDiffs: Diff[] } | null | undefined,
      filepath?: string | null,
      toolCallId?: string | null,
      resolvedPath?: string | null,
    ) => Diff | undefined
  >("findFileDiffForToolCall");
export const dedupeFileDiffs =
  notBuilt<
    <Diff extends DiffOfCall & { status: string }>(
      diffs: readonly Diff[] | null | undefined,
      keysShownInline: ReadonlySet<string>,
      contentToolCallIds?: ReadonlySet<string>,
    ) => Diff[]
  >("dedupeFileDiffs");
export const collectEvictedToolCallIds =
  notBuilt<(data: AssistantMessageData) => Set<string>>("collectEvictedToolCallIds");
export const toProjectRelativePath =
  notBuilt<(path: string | undefined, projectPath: string | null | undefined) => string | undefined>(
    "toProjectRelativePath",
  );

// The composer's input

export const usePromptInputStore = notBuilt<SelectorStore<PromptInputStore>>("usePromptInputStore");
export const promptInputStore = usePromptInputStore;
export const DEFAULT_INPUT = notBuilt<PromptInput>("DEFAULT_INPUT");

// Slash commands

export const expandSlashCommandAsync = notBuilt<(text: string) => Promise<string>>("expandSlashCommandAsync");
export const filterCommands =
  notBuilt<
    <Command extends SlashCommand>(
      query: string,
      commands: readonly Command[],
    ) => { command: Command; score: number }[]
  >("filterCommands");

// Tabs

export type TabStore = SelectorStore<TabStoreState>;
/** Of the mounted project, for code outside the views. */
export interface TabStoreActions
  extends Pick<
    TabActions,
    | "addTab"
    | "removeTab"
    | "updateTab"
    | "setActiveTabId"
    | "setActiveTabIdForPane"
    | "handleSelectTab"
    | "saveTabState"
    | "handleCloseTab"
    | "setCurrentPath"
  > {
  getState(): TabStoreState;
  getActiveTabId(): string | null;
}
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
export const getCurrentTabStoreActions = notBuilt<() => TabStoreActions | null>("getCurrentTabStoreActions");
export const getMountedTabStoreActions = notBuilt<() => TabStoreActions | null>("getMountedTabStoreActions");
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

// Titles

export const DEFAULT_CHAT_TITLE = "Chat";
export const GROUP_NAME_PLACEHOLDER = "Naming...";
export const isDefaultChatTitle =
  notBuilt<(title: string | null | undefined) => boolean>("isDefaultChatTitle");
export const cleanGeneratedTitle =
  notBuilt<(text: string, options?: { maxLength?: number; jsonKey?: string; fallback?: string }) => string>(
    "cleanGeneratedTitle",
  );
export const buildChatTitlePrompt = notBuilt<(message: string) => string>("buildChatTitlePrompt");
