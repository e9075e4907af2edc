/*
 * Turns shortcuts such as "cmd+shift+k" into labels for the platform's keys, by splitting them at
 * the plus signs and looking up each key's lower-case name in a table.
 */
import { nameOfKey } from "../../i18n";
import { isMac } from "../../keyboard";

const KEYS: [names: string, onMac: string | null, elsewhere: string][] = [
  ["cmd command meta", "⌘", "Win"],
  ["win super", "⊞", "Win"],
  ["shift", "⇧", "Shift"],
  ["alt option", "⌥", "Alt"],
  ["ctrl control", "⌃", "Ctrl"],
  ["fn", "fn", "Fn"],
  ["enter return", "↩", "Enter"],
  ["backspace", "⌫", "Backspace"],
  ["delete", "⌦", "Del"],
  ["del", null, "Del"],
  ["tab", "⇥", "Tab"],
  ["space", "␣", "Space"],
  ["escape esc", "⎋", "Esc"],
  ["up", "↑", "↑"],
  ["down", "↓", "↓"],
  ["left", "←", "←"],
  ["right", "→", "→"],
];

export const IS_MAC = isMac();

/**
 * Empty parts are dropped, so "Ctrl + + K" gives "Ctrl" and "K".
 */
export const splitShortcut = (shortcut: string): string[] =>
  shortcut.split("+").flatMap((key) => key.trim() || []);

export function shortcutKeyLabel(key: string, isMac: boolean): string {
  const known = KEYS.find(([names]) => names.split(" ").includes(key.toLowerCase()));
  // A key without a table entry, or with null there, is written in capitals on a Mac. Elsewhere
  // that holds for single characters only: "k" becomes "K", but "PageUp" stays.
  return nameOfKey(known?.[isMac ? 1 : 2] ?? (isMac || key.length === 1 ? key.toUpperCase() : key));
}

export function formatShortcut(shortcut: string, isMac: boolean): string {
  const keys = splitShortcut(shortcut);
  return isMac ? keys.map((key) => shortcutKeyLabel(key, true)).join("") : keys.map(nameOfKey).join("+");
}
