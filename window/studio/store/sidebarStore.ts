/*
 * Holds whether the studio's sidebar is collapsed and keeps that in the local storage. The stored
 * value is read once, when the store is created.
 */
import { create } from "zustand";
import { writeLocalStorage } from "../../core";

export const STUDIO_SIDEBAR_PANEL_ID = "studio-sidebar-panel";
const KEY = "studioSidebarCollapsed";

/**
 * A key that was never written gives false; `whenUnreadable` counts only if the storage throws.
 */
export function readStoredFlag(key: string, whenUnreadable: boolean): boolean {
  try {
    return localStorage.getItem(key) === "true";
  } catch {
    return whenUnreadable;
  }
}

export function storeFlag(key: string, flag: boolean): void {
  try {
    writeLocalStorage(key, String(flag));
  } catch {
    // If storage fails, the setting lasts until the window is closed.
  }
}

interface StudioSidebarStore {
  collapsed: boolean;
  setCollapsed(collapsed: boolean): void;
  toggleCollapsed(): void;
}

export const useStudioSidebarStore = create<StudioSidebarStore>((set, get) => ({
  collapsed: readStoredFlag(KEY, false),
  setCollapsed: (collapsed) => {
    // Set before storing, so the panel reacts even if the storage fails.
    set({ collapsed });
    storeFlag(KEY, collapsed);
  },
  toggleCollapsed: () => get().setCollapsed(!get().collapsed),
}));
