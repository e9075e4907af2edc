import { isRecord } from "../../../contract";

/** What the layout keeps in local storage, under keys without a prefix. Storage may fail or hold anything. */

export type LayoutViewMode = "chat" | "diff";
export type ByViewMode = Readonly<Record<LayoutViewMode, boolean>>;

export function readStoredValue(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Whether a part of the window is collapsed in each view mode; what isn't known is. */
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
