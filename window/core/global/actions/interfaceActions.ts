import type { PermissionMode, Theme, UiLanguage, WorkspaceMode } from "../../../../contract";
import { clampRailWidth, isValidPermissionMode, normalizeAutoAnswerTimeout } from "../../../../contract";
import { usePaneLayoutStore } from "../../panes/paneLayoutStore";
import { savePreference, savePreferences } from "../../settings/savePreferences";
import type { StoreAccess } from "../state";

/** How the window looks and what it does by itself. */
export interface InterfaceActions {
  toggleTheme(): void;
  setTheme(theme: Theme): void;
  setLanguage(language: UiLanguage): void;
  /** only the mode; the open project of each mode is the caller's to switch */
  setWorkspaceMode(mode: WorkspaceMode): void;
  setVerticalTabRailWidth(paneId: string, width: unknown, options?: RailWidthOptions): void;
  setAutoAnswerQuestionsTimeoutSeconds(seconds: unknown): void;
  /** ignores what is no mode */
  setLastChosenPermissionMode(mode: PermissionMode): void;
  setThinkingCollapseFlags(autoCollapseOnFinalOutput: boolean, collapseThinkingWhileStreaming: boolean): void;
}

interface RailWidthOptions {
  /** the most that the pane has room for */
  maxWidth?: number;
  /** false while a drag goes on */
  persist?: boolean;
}

const MAX_RAIL_WIDTHS = 32;

export function createInterfaceActions({ get, set }: StoreAccess): InterfaceActions {
  const setTheme = (theme: Theme): void => {
    set({ theme });
    void savePreference("theme", theme);
  };
  return {
    setTheme,
    toggleTheme: () => setTheme(get().theme === "dark" ? "light" : "dark"),
    setLanguage: (language) => {
      set({ language });
      void savePreference("language", language);
    },
    setWorkspaceMode: (workspaceMode) => {
      set({ workspaceMode });
      void savePreference("workspaceMode", workspaceMode);
    },
    setVerticalTabRailWidth: (paneId, width, { maxWidth, persist = true } = {}) => {
      const verticalTabRailWidthByPane = dropOldestOfClosedPanes({
        ...get().verticalTabRailWidthByPane,
        [paneId]: clampRailWidth(width, maxWidth),
      });
      set({ verticalTabRailWidthByPane });
      if (persist) void savePreference("verticalTabRailWidthByPane", verticalTabRailWidthByPane);
    },
    setAutoAnswerQuestionsTimeoutSeconds: (seconds) => {
      const autoAnswerQuestionsTimeoutSeconds = normalizeAutoAnswerTimeout(seconds);
      set({ autoAnswerQuestionsTimeoutSeconds });
      void savePreference("autoAnswerQuestionsTimeoutSeconds", autoAnswerQuestionsTimeoutSeconds);
    },
    setLastChosenPermissionMode: (mode) => {
      if (!isValidPermissionMode(mode)) return;
      set({ lastChosenPermissionMode: mode });
      void savePreference("lastChosenPermissionMode", mode);
    },
    setThinkingCollapseFlags: (autoCollapseOnFinalOutput, collapseThinkingWhileStreaming) => {
      set({ autoCollapseOnFinalOutput, collapseThinkingWhileStreaming });
      void savePreferences({ autoCollapseOnFinalOutput, collapseThinkingWhileStreaming });
    },
  };
}

/** Pane ids are never used again, so the widths of closed panes would pile up. */
function dropOldestOfClosedPanes(widths: Record<string, number>): Record<string, number> {
  const excess = Object.keys(widths).length - MAX_RAIL_WIDTHS;
  if (excess <= 0) return widths;
  const open = new Set(usePaneLayoutStore.getState().getLeafIds());
  const dropped = Object.keys(widths)
    .filter((paneId) => !open.has(paneId))
    .slice(0, excess);
  return Object.fromEntries(Object.entries(widths).filter(([paneId]) => !dropped.includes(paneId)));
}
