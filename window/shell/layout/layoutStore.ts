import { create } from "zustand";
import { chatStore } from "../../chat";
import { getErrorMessage, LogCategory, logger, writeLocalStorage } from "../../core";
import {
  type ByViewMode,
  clampStoredSize,
  type LayoutViewMode,
  parseCollapsedByViewMode,
  readStoredValue,
} from "./storedLayout";

/** The id of a rail entry that has a panel. */
type SidePanelId = string;

export const MIN_LEFT_WIDTH = 250;

interface LayoutState {
  /** px; stays while the left column is collapsed */
  leftWidth: number;
  topCollapsed: ByViewMode;
  activePanel: SidePanelId;
  setLeftWidth(width: number): void;
  /** in the view mode that is shown */
  setTopCollapsed(isCollapsed: boolean): void;
  showTopPanel(panel: SidePanelId): void;
  /** Shows the panel, or hides it when it's the one that is shown. */
  selectTopPanel(panel: SidePanelId): void;
}

const viewMode = (): LayoutViewMode => (chatStore.getState().chatState.viewMode === "diff" ? "diff" : "chat");

/** How the window is divided. It comes back after a restart. */
export const useLayoutStore = create<LayoutState>()((set, get) => ({
  leftWidth: clampStoredSize(readStoredValue("workspaceSidebarWidth"), MIN_LEFT_WIDTH, MIN_LEFT_WIDTH),
  topCollapsed: parseCollapsedByViewMode(readStoredValue("sidebarCollapsed")),
  activePanel: "folder",
  setLeftWidth: (leftWidth) => {
    set({ leftWidth });
    store("workspaceSidebarWidth", String(leftWidth));
  },
  setTopCollapsed: (isCollapsed) => {
    const topCollapsed = { ...get().topCollapsed, [viewMode()]: isCollapsed };
    set({ topCollapsed });
    store("sidebarCollapsed", JSON.stringify(topCollapsed));
  },
  showTopPanel: (panel) => {
    set({ activePanel: panel });
    get().setTopCollapsed(false);
  },
  selectTopPanel: (panel) => {
    const { activePanel, topCollapsed, showTopPanel, setTopCollapsed } = get();
    if (panel === activePanel && !topCollapsed[viewMode()]) setTopCollapsed(true);
    else showTopPanel(panel);
  },
}));

export const useIsTopCollapsed = (): boolean => {
  const mode = chatStore(({ chatState }) => (chatState.viewMode === "diff" ? "diff" : "chat"));
  return useLayoutStore(({ topCollapsed }) => topCollapsed[mode]);
};

function store(key: string, value: string): void {
  try {
    writeLocalStorage(key, value);
  } catch (error) {
    logger.error(LogCategory.APP, "Failed to save {} to localStorage: {}", key, getErrorMessage(error));
  }
}
