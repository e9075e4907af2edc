/*
 * Changes the look and the input settings of the window. The setters put the new value into the
 * shared state first and then start the save without waiting for it, so the interface reacts at
 * once and a slow write doesn't hold it up. Rail widths, the answer timeout and the permission
 * mode are clamped, normalized or refused before they reach the state. Rail widths are kept per
 * pane, and the pane layout store decides which of them may be dropped.
 */
import type { PermissionMode, Theme, UiLanguage, WorkspaceMode } from "../../../../contract";
import { clampRailWidth, isValidPermissionMode, normalizeAutoAnswerTimeout } from "../../../../contract";
import { usePaneLayoutStore } from "../../panes/paneLayoutStore";
import { savePreference, savePreferences } from "../../settings/savePreferences";
import type { StoreAccess } from "../state";

export interface InterfaceActions {
  toggleTheme(): void;
  setTheme(theme: Theme): void;
  setLanguage(language: UiLanguage): void;
  /** changes only the mode; the caller has to open the project that belongs to it */
  setWorkspaceMode(mode: WorkspaceMode): void;
  setVerticalTabRailWidth(paneId: string, width: unknown, options?: RailWidthOptions): void;
  setAutoAnswerQuestionsTimeoutSeconds(seconds: unknown): void;
  /** ignores invalid modes */
  setLastChosenPermissionMode(mode: PermissionMode): void;
  setThinkingCollapseFlags(autoCollapseOnFinalOutput: boolean, collapseThinkingWhileStreaming: boolean): void;
}

interface RailWidthOptions {
  /** the maximum that fits into the pane */
  maxWidth?: number;
  /** false during a drag */
  persist?: boolean;
}

/**
 * Not a hard limit: widths of open panes are kept even beyond it.
 */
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
    // With persist false the width changes only in memory, so a drag has to end with a call that
    // persists.
    setVerticalTabRailWidth: (paneId, width, { maxWidth, persist = true } = {}) => {
      // Writing to a known pane id keeps its place in the key order, so a resize doesn't make a
      // pane count as newer.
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

/** Removes the widths of closed panes if there are too many. Pane ids are never used again. */
function dropOldestOfClosedPanes(widths: Record<string, number>): Record<string, number> {
  const excess = Object.keys(widths).length - MAX_RAIL_WIDTHS;
  if (excess <= 0) return widths;
  const open = new Set(usePaneLayoutStore.getState().getLeafIds());
  // With 35 widths the excess is 3. If 5 panes are closed, the first 3 of them in key order go; if
  // only 1 is closed, just that one goes and 34 widths remain.
  const dropped = Object.keys(widths)
    .filter((paneId) => !open.has(paneId))
    .slice(0, excess);
  return Object.fromEntries(Object.entries(widths).filter(([paneId]) => !dropped.includes(paneId)));
}
