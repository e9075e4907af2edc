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
  /** what is printed on the keys that are pressed together */
  keys: string[];
}

/** The table as the user reads it, by the part of the window in which each shortcut works. */
export function listedShortcuts(): [section: string, shortcuts: ListedShortcut[]][] {
  const sections = new Map<string, ListedShortcut[]>();
  const system = isMac() ? "mac" : "other";
  for (const id of Object.keys(SHORTCUTS) as ShortcutId[]) {
    const { section, description, keys } = shortcutOf(id);
    const labels = keysHere(keys)
      .split(/\+(?!$)/)
      .map((key) => GLYPHS[system][key] ?? LABELS[key] ?? key);
    sections.set(section, [...(sections.get(section) ?? []), { id, description, keys: labels }]);
  }
  return [...sections];
}
