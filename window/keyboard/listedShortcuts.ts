/*
 * Prepares the table of shortcuts for display. Each name of a key is looked up among the signs of
 * the platform first, then among the common labels, and otherwise shown as it is.
 */
import { isMac, keysHere } from "./platform";
import { SHORTCUTS, type ShortcutId, shortcutOf } from "./shortcuts";

const GLYPHS: Record<"mac" | "other", Record<string, string | undefined>> = {
  mac: { Mod: "⌘", Alt: "⌥", Ctrl: "⌃", "Right Alt": "Right ⌥", Backspace: "⌫" },
  other: { Mod: "Ctrl" },
};
const LABELS: Record<string, string | undefined> = {
  ArrowLeft: "←",
  ArrowRight: "→",
  Backquote: "`",
  Backslash: "\\",
  Delete: "Del",
  Digit5: "5",
  Enter: "↵",
  Escape: "Esc",
};

interface ListedShortcut {
  id: ShortcutId;
  description: string;
  /**
   * "Mod+Digit5" gives "Ctrl" and "5", or "⌘" and "5" on a Mac.
   */
  keys: string[];
}

/** What is printed on the keys that are pressed together. */
export const keysOf = (id: ShortcutId): string[] =>
  keysHere(shortcutOf(id).keys)
    .split(/\+(?!$)/)
    .map((key) => GLYPHS[isMac() ? "mac" : "other"][key] ?? LABELS[key] ?? key);

/** All shortcuts, grouped by the part of the window in which they work. */
export function listedShortcuts(): [section: string, shortcuts: ListedShortcut[]][] {
  // A `Map` keeps the order of insertion, so sections appear in the order of their first shortcut
  // in `SHORTCUTS`.
  const sections = new Map<string, ListedShortcut[]>();
  for (const id of Object.keys(SHORTCUTS) as ShortcutId[]) {
    const { section, description } = shortcutOf(id);
    sections.set(section, [...(sections.get(section) ?? []), { id, description, keys: keysOf(id) }]);
  }
  return [...sections];
}
