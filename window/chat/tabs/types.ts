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

/** A kind of which a window has one tab, called like the kind. */
export type SingletonTabType = "routines" | "graph" | "apps" | "sourceControl";

export interface AddChatOptions {
  /** The host has made this chat, and keeps the prompt under `sentAs` until it's sent or in the composer. */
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
  /** the tab or chat that the new chat comes from */
  sourceChatId?: string | null;
  /** copies this chat's visible messages into the new one */
  sourceSessionId?: string;
  paneId?: string;
  parentSessionId?: string;
  background?: boolean;
  excludeFromRestore?: boolean;
  onTabCreated?(chatId: string): void;
  /** called when the prompt is safe: with the host, or back in the new chat's composer */
  onPromptKept?(): void;
}

interface PromoteToTabRequest {
  taskId?: string;
  sessionId: string;
  name: string;
  parentSessionId?: string;
  title?: string;
  /** true unless it is given as false */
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
  /** of all panes */
  tabs: Tab[];
  tabGroups: TabGroup[];
  activeTabId: string | null;
  activeTabIdByPane: Record<string, string | null>;
  /** with "/" between the segments */
  unsavedFiles: ReadonlySet<string>;
  isWaitingForInitialChat: boolean;
  currentPath: string | null;
  workspaceMode: WorkspaceMode;
  /** tab to the tab that spawned it */
  spawnedByTabId: Record<string, string>;
  /** chat tab to the browser tab beside it */
  dockedBrowserTabs: Record<string, string>;
  /** newest last */
  closedTabStack: ClosedTabEntry[];
  /** nothing is saved before */
  tabsRestored: boolean;
}

/** Actions save the layout, unless they say otherwise. */
export interface TabActions {
  /** doesn't save */
  setCurrentPath(path: string | null): void;
  /** doesn't save */
  setTabs(tabs: Tab[]): void;
  /** doesn't save */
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
  /** selects the tab of this type, or creates it; answers its id */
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
  /** the index counts the pane's tabs in strip order, before the tab is taken out */
  moveTab(tabId: string, index: number, groupId?: string | null): void;
  moveGroup(groupId: string, index: number): void;
  getTabsInGroup(groupId: string): Tab[];
  getUngroupedTabs(): Tab[];
  closeAllTabsInGroup(groupId: string): Promise<void>;

  removeTab(tabId: string): void;
  moveTabToPane(tabId: string, paneId: string): void;
  moveGroupToPane(groupId: string, paneId: string): void;
  /** fits the tabs to the pane tree; whether anything changed */
  reconcilePanes(options?: { fallbackPaneId?: string | null }): boolean;
  closePaneAndRehomeTabs(paneId: string): void;

  /** resolves once the write is scheduled */
  saveTabState(): Promise<void>;
  /** reads the saved layout again; false when the host couldn't tell it */
  loadTabs(): Promise<boolean>;
  /** reads the saved layout once; whoever asks meanwhile shares the load */
  _restoreTabs(): Promise<void>;

  handleAddChat(options?: AddChatOptions): Promise<string | undefined>;
  promoteToTab(request: PromoteToTabRequest): void;
  handleSelectTab(tabId: string, options?: { moveToActivePane?: boolean }): void;
  /**
   * Closes a tab. The host forgets its chat if nothing was sent in it, unless `forgetsUnsent` is false, as it is
   * by default with `skipStackCapture`.
   */
  handleCloseTab(
    tabId: string,
    options?: { skipStackCapture?: boolean; forgetsUnsent?: boolean },
  ): Promise<void>;
  reopenLastClosedTab(): Promise<boolean>;
  handleFileOpened(path: string, sourceChatId?: string | null, options?: OpenFileOptions): Promise<void>;
  /** answers the new tab's id, and nothing when an open tab went to the address */
  handleOpenBrowserTab(
    url: string,
    title?: string | null,
    sourceChatId?: string | null,
    correlationId?: string | null,
    planSeed?: PlanSeed | null,
  ): Promise<string | undefined>;
  /** gives the page that a browser tab's page opened a tab next to it */
  openPopupTab(openerId: string, correlationId: string, isInFront: boolean): void;
  /** for a page that closed itself; a pop-up in front gives way to its opener */
  closePageTab(tabId: string): void;
  handleOpenReviewTab(chatId: string, title: string, paneId?: string): Promise<void>;
}

export interface TabStoreState extends TabStoreFields, TabActions {}
