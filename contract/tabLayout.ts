/** The tabs and panes of a project, as they are stored. */

export type TabType =
  "chat" | "file" | "browser" | "review" | "graph" | "routines" | "sourceControl" | "apps";

export interface Tab {
  id: string;
  title: string;
  type: TabType;
  /** milliseconds */
  createdAt: number;
  updatedAt: number;
  /** false only for closed tabs */
  isActive: boolean;
  chatId?: string;
  /** an unknown id counts as no group */
  groupId?: string;
  /** missing for the pane "root" */
  paneId?: string;
  parentSessionId?: string;
  subagentTaskId?: string;
  isSubagent?: boolean;
  /** the chat that opened the tab */
  sourceChatId?: string;
  filePath?: string;
  url?: string;
  requestedUrl?: string;
  /** grows with each requested navigation */
  navToken?: number;
  favicon?: string;
  kind?: "plan";
  planUrl?: string;
  planIssueNumber?: number | null;
  projectPath?: string;
}

export interface TabGroup {
  id: string;
  name: string;
  /** "#" and six hexadecimal digits */
  color: string;
  isCollapsed: boolean;
  position: number;
  createdAt: number;
  /** the group collapses by itself once, when it gets its second tab */
  autoCollapseOnGrowth?: boolean;
  userTouchedCollapse?: boolean;
}

export type ClosedTabEntry =
  | { kind: "tab"; tab: Tab; wasEphemeral?: boolean }
  | { kind: "group"; group: TabGroup; tabs: Tab[]; ephemeralTabIds?: string[] };

export type SplitDirection =
  /** side by side */
  | "vertical"
  /** one above the other */
  | "horizontal";

export interface PaneLeaf {
  type: "leaf";
  id: string;
}

export interface PaneSplit {
  type: "split";
  id: string;
  direction: SplitDirection;
  /** the share of the area that `first` takes */
  ratio: number;
  first: PaneNode;
  second: PaneNode;
}

/** How a window's area is divided. Never change a tree in place: make new nodes for the parts that change. */
export type PaneNode = PaneLeaf | PaneSplit;

/** The tabs of one project and workspace mode, as the host keeps them. */
export interface SavedTabState {
  tabs: Tab[];
  activeTabId: string | null;
  groups: TabGroup[];
  dockedBrowserTabs: Record<string, string>;
  activeTabIdByPane: Record<string, string | null>;
  paneTree: PaneNode;
  activePaneId: string;
  closedTabStack: ClosedTabEntry[];
}
