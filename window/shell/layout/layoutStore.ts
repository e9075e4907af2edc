import { create } from "zustand";
import { chatStore } from "../../chat";
import { getErrorMessage, LogCategory, logger, writeLocalStorage } from "../../core";
import { awaitTerminal } from "../../panels";
import {
  type ByViewMode,
  clampStoredSize,
  type LayoutViewMode,
  parseCollapsedByViewMode,
  readStoredValue,
} from "./storedLayout";

/** The id of an entry with a panel in `features/rail.ts`. */
type SidePanelId = string;

export const MIN_LEFT_WIDTH = 250;

export const MIN_TERMINAL_HEIGHT = 42;
export const DEFAULT_TERMINAL_HEIGHT = 250;

/** for both the side panel and source control */
export const MIN_ZONE_HEIGHT = 96;
export const DEFAULT_SCM_HEIGHT = 320;

interface LayoutState {
  /** in px; kept while the left column is collapsed */
  leftWidth: number;
  topCollapsed: ByViewMode;
  activePanel: SidePanelId;
  /** in px; kept while the terminal is collapsed */
  bottomHeight: number;
  terminalCollapsed: ByViewMode;
  /** whether source control is open, below the side panel or instead of it */
  scmOpen: boolean;
  /** whether source control was ever open, also before a reload */
  scmUsed: boolean;
  /** in px; the height of source control below the side panel */
  scmHeight: number;
  setBottomHeight(height: number): void;
  /** applies to the current view mode */
  setTerminalCollapsed(isCollapsed: boolean): void;
  toggleTerminal(): void;
  setScmOpen(isOpen: boolean): void;
  setScmHeight(height: number): void;
  setLeftWidth(width: number): void;
  /** applies to the current view mode */
  setTopCollapsed(isCollapsed: boolean): void;
  showTopPanel(panel: SidePanelId): void;
  /** Shows the panel, or hides it if it's already shown. */
  selectTopPanel(panel: SidePanelId): void;
}

const viewMode = (): LayoutViewMode => (chatStore.getState().chatState.viewMode === "diff" ? "diff" : "chat");

/** The sizes and open parts of the window. All but `activePanel` are restored after a restart. */
export const useLayoutStore = create<LayoutState>()((set, get) => ({
  leftWidth: clampStoredSize(readStoredValue("workspaceSidebarWidth"), MIN_LEFT_WIDTH, MIN_LEFT_WIDTH),
  topCollapsed: parseCollapsedByViewMode(readStoredValue("sidebarCollapsed")),
  activePanel: "folder",
  bottomHeight: clampStoredSize(
    readStoredValue("workspaceTerminalHeight"),
    DEFAULT_TERMINAL_HEIGHT,
    MIN_TERMINAL_HEIGHT,
  ),
  terminalCollapsed: parseCollapsedByViewMode(readStoredValue("terminalCollapsed")),
  scmOpen: readStoredValue("sourceControlOpen") === "true",
  scmUsed: readStoredValue("sourceControlOpen") !== null,
  scmHeight: clampStoredSize(
    readStoredValue("sourceControlHeight"),
    DEFAULT_SCM_HEIGHT,
    MIN_ZONE_HEIGHT,
    4000,
  ),
  setBottomHeight: (bottomHeight) => {
    set({ bottomHeight });
    store("workspaceTerminalHeight", String(bottomHeight));
  },
  setTerminalCollapsed: (isCollapsed) => {
    if (isCollapsed !== get().terminalCollapsed[viewMode()]) awaitTerminal(!isCollapsed);
    const terminalCollapsed = { ...get().terminalCollapsed, [viewMode()]: isCollapsed };
    set({ terminalCollapsed });
    store("terminalCollapsed", JSON.stringify(terminalCollapsed));
  },
  toggleTerminal: () => get().setTerminalCollapsed(!get().terminalCollapsed[viewMode()]),
  setScmOpen: (scmOpen) => {
    if (scmOpen === get().scmOpen) return;
    set({ scmOpen, scmUsed: true });
    store("sourceControlOpen", String(scmOpen));
  },
  setScmHeight: (scmHeight) => {
    set({ scmHeight });
    store("sourceControlHeight", String(scmHeight));
  },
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

export const useLayoutViewMode = (): LayoutViewMode =>
  chatStore(({ chatState }) => (chatState.viewMode === "diff" ? "diff" : "chat"));

export const useIsTerminalCollapsed = (): boolean => {
  const mode = useLayoutViewMode();
  return useLayoutStore(({ terminalCollapsed }) => terminalCollapsed[mode]);
};

export const useIsTopCollapsed = (): boolean => {
  const mode = useLayoutViewMode();
  return useLayoutStore(({ topCollapsed }) => topCollapsed[mode]);
};

function store(key: string, value: string): void {
  try {
    writeLocalStorage(key, value);
  } catch (error) {
    logger.error(LogCategory.APP, "Failed to save {} to localStorage: {}", key, getErrorMessage(error));
  }
}
