import type {
  ClosedTabEntry,
  ModelPreset,
  PermissionMode,
  PlanSeed,
  Tab,
  TabGroup,
  WorkspaceMode,
} from "../../../contract";

export type { ClosedTabEntry, Tab, TabGroup, TabType } from "../../../contract";

/** Kinds of tabs of which a window has at most one. */
export type SingletonTabType = "routines" | "graph" | "apps" | "sourceControl";

export interface AddChatOptions {
  /** A chat that the host has created. The host keeps the prompt with the id `sentAs` until it's sent. */
  chatId?: string;
  sentAs?: string;
  title?: string;
  prompt?: string;
  /** false only writes the prompt into the new chat's composer */
  autoSend?: boolean;
  mode?: "agentic" | "manual";
  autoAcceptEdits?: boolean;
  permissionMode?: PermissionMode | null;
  mainModelPreset?: ModelPreset | null;
  ungrouped?: boolean;
  groupId?: string;
  /** the id of the tab or chat from which the new chat is started */
  sourceChatId?: string | null;
  /** the id of a chat whose shown messages are copied into the new one */
  sourceSessionId?: string;
  paneId?: string;
  parentSessionId?: string;
  background?: boolean;
  excludeFromRestore?: boolean;
  onTabCreated?(chatId: string): void;
  /** called when the host has the new chat with the prompt, which may be back in the chat's composer */
  onPromptKept?(): void;
}

interface PromoteToTabRequest {
  taskId?: string;
  sessionId: string;
  name: string;
  parentSessionId?: string;
  title?: string;
  /** true by default */
  asSubagent?: boolean;
}

export interface OpenFileOptions {
  fromInlineFileLink?: boolean;
  placement?: "after-source" | "end-of-group";
  planSeed?: PlanSeed | null;
  lineNumber?: number;
  focus?: boolean;
}

export interface TabStoreFields {
  /** the tabs of all panes */
  tabs: Tab[];
  tabGroups: TabGroup[];
  activeTabId: string | null;
  activeTabIdByPane: Record<string, string | null>;
  /** paths with forward slashes */
  unsavedFiles: ReadonlySet<string>;
  isWaitingForInitialChat: boolean;
  currentPath: string | null;
  workspaceMode: WorkspaceMode;
  /** for each tab's id, the id of the tab that opened it */
  spawnedByTabId: Record<string, string>;
  /** for each chat tab's id, the id of the browser tab beside it */
  dockedBrowserTabs: Record<string, string>;
  /** newest last */
  closedTabStack: ClosedTabEntry[];
  /** whether the saved layout has been loaded; nothing is saved before */
  tabsRestored: boolean;
}

export interface TabActions {
  setCurrentPath(path: string | null): void;
  setTabs(tabs: Tab[]): void;
  setActiveTabId(tabId: string | null): void;
  addTab(tab: Tab): void;
  updateTab(tabId: string, patch: Partial<Tab>): void;
  isTabActive(tabId: string): boolean;
  setSpawnedByTabId(childId: string, spawnerId: string): void;
  clearSpawnedByForTab(tabId: string): void;
  dockBrowserTab(chatTabId: string, browserTabId: string): void;
  undockBrowserTab(chatTabId: string): void;
  getActiveTabIdForPane(paneId: string): string | null;
  setActiveTabIdForPane(paneId: string, tabId: string | null): void;
  getTabsForPane(paneId: string): Tab[];
  /** selects the tab of this kind or creates it, and returns its id */
  openSingletonTab(type: SingletonTabType): string;
  setUnsavedFiles(paths: ReadonlySet<string>): void;
  addUnsavedFile(path: string): void;
  removeUnsavedFile(path: string): void;
  setIsWaitingForInitialChat(waiting: boolean): void;
  scrollToTab(tabId: string): void;
  _publishChatSwitchEvent(chatId: string): void;
  /** makes the active tab's chat active in the other stores */
  _followActiveTab(): void;

  createGroup(
    name: string,
    color?: string | null,
    tabIds?: string[],
    options?: { autoCollapseOnGrowth?: boolean },
  ): string;
  deleteGroup(groupId: string): void;
  renameGroup(groupId: string, name: string): void;
  setGroupColor(groupId: string, color: string): void;
  toggleGroupCollapsed(groupId: string): void;
  addTabToGroup(tabId: string, groupId: string): void;
  removeTabFromGroup(tabId: string): void;
  _maybeAutoCollapseGroup(groupId: string): void;
  /** `index` is the position in the pane's tab strip, before the tab is moved */
  moveTab(tabId: string, index: number, groupId?: string | null): void;
  moveGroup(groupId: string, index: number): void;
  getTabsInGroup(groupId: string): Tab[];
  getUngroupedTabs(): Tab[];
  closeAllTabsInGroup(groupId: string): Promise<void>;

  removeTab(tabId: string): void;
  moveTabToPane(tabId: string, paneId: string): void;
  moveGroupToPane(groupId: string, paneId: string): void;
  /** adapts the tabs to the existing panes, and returns whether anything changed */
  reconcilePanes(options?: { fallbackPaneId?: string | null }): boolean;
  closePaneAndRehomeTabs(paneId: string): void;

  /** resolves once the save is scheduled */
  saveTabState(): Promise<void>;
  /** loads the saved layout again, and returns false if the host fails */
  loadTabs(): Promise<boolean>;
  /** loads the saved layout once, even if called several times */
  _restoreTabs(): Promise<void>;

  handleAddChat(options?: AddChatOptions): Promise<string | undefined>;
  promoteToTab(request: PromoteToTabRequest): void;
  handleSelectTab(tabId: string, options?: { moveToActivePane?: boolean }): void;
  /**
   * Closes a tab. With `forgetsUnsent`, the host deletes its chat if nothing was sent in it. This is the
   * default, except with `skipStackCapture`.
   */
  handleCloseTab(
    tabId: string,
    options?: { skipStackCapture?: boolean; forgetsUnsent?: boolean },
  ): Promise<void>;
  reopenLastClosedTab(): Promise<boolean>;
  handleFileOpened(path: string, sourceChatId?: string | null, options?: OpenFileOptions): Promise<void>;
  /** returns the new tab's id, or undefined if an open tab was used */
  handleOpenBrowserTab(
    url: string,
    title?: string | null,
    sourceChatId?: string | null,
    correlationId?: string | null,
    planSeed?: PlanSeed | null,
  ): Promise<string | undefined>;
  /** opens a browser tab for a pop-up of the page in the tab `openerId` */
  openPopupTab(openerId: string, correlationId: string, isInFront: boolean): void;
  /** closes the tab of a page that closed itself; if it was a shown pop-up, the page that opened it is shown again */
  closePageTab(tabId: string): void;
  handleOpenReviewTab(chatId: string, title: string, paneId?: string): Promise<void>;
}

export interface TabStoreState extends TabStoreFields, TabActions {}
