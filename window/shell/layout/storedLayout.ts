import { isRecord } from "../../../contract";

/**
 * Reads the layout from local storage, which may fail or contain invalid values. `appStorage` can't read it,
 * since it adds a prefix to its keys.
 */

export type LayoutViewMode = "chat" | "diff";
export type ByViewMode = Readonly<Record<LayoutViewMode, boolean>>;

export function readStoredValue(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Whether a part of the window is collapsed in each view mode. Missing and invalid values count as collapsed. */
export function parseCollapsedByViewMode(text: string | null): ByViewMode {
  const isCollapsed = (value: unknown) => (typeof value === "boolean" ? value : true);
  let stored: unknown;
  try {
    stored = JSON.parse(text || "null");
  } catch {}
  const { chat, diff } = isRecord(stored) ? stored : {};
  return { chat: isCollapsed(chat), diff: isCollapsed(diff) };
}

export function clampStoredSize(value: string | null, fallback: number, min = 42, max = 800): number {
  const size = Number(value);
  return size >= min && size <= max ? size : fallback;
}
