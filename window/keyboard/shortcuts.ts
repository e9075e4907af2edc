import type { Keys } from "./platform";

interface Shortcut {
  section: "Diff Viewer" | "Chat View" | "File Search" | "Window" | "Terminal" | "Quick Switch" | "Editor";
  description: string;
  /** in the format of `isPressed` */
  keys: Keys;
  /** alternative keys, which aren't shown to the user */
  otherKeys?: string;
  /**
   * When the window handles the key: "first", before the focused element; "last", if nothing else has used it. Without
   * `turn`, the key is left to the focused view or the browser.
   */
  turn?: "first" | "last";
  /** also works in a terminal, where other keys with Ctrl go to the running program */
  inTerminal?: true;
  /** the code editor handles this key itself */
  notInEditor?: true;
  /** also works in an app, which could press it by itself, so it must be harmless */
  inApp?: true;
  /** repeats while the key is held */
  repeats?: true;
}

/** Every shortcut of the program, both for `gate.ts` and for the list that the user sees. */
export const SHORTCUTS = {
  scrollToPrevious: {
    section: "Diff Viewer",
    description: "Previous File",
    keys: "W",
    otherKeys: "ArrowUp",
    turn: "last",
    repeats: true,
  },
  acceptHighlighted: { section: "Diff Viewer", description: "Accept Selected File", keys: "A", turn: "last" },
  scrollToNext: {
    section: "Diff Viewer",
    description: "Next File",
    keys: "S",
    otherKeys: "ArrowDown",
    turn: "last",
    repeats: true,
  },
  revertHighlighted: { section: "Diff Viewer", description: "Revert Selected File", keys: "D", turn: "last" },

  enterPrompt: { section: "Chat View", description: "Enter Prompt", keys: "Enter" },
  recordVoice: {
    section: "Chat View",
    description: "Record Voice (Push-to-talk)",
    keys: { mac: "Right Alt", other: "Right Ctrl" },
    turn: "first",
    inTerminal: true,
  },
  sendAgentToBackground: {
    section: "Chat View",
    description: "Send Latest Agent to Background",
    keys: "Mod+B",
    turn: "first",
  },

  searchFiles: {
    section: "File Search",
    description: "Search Files",
    keys: "Mod+F",
    turn: "first",
    notInEditor: true,
  },
  toggleCaseSensitive: {
    section: "File Search",
    description: "Toggle Case Sensitive",
    keys: "Mod+I",
    turn: "last",
  },
  toggleRegex: { section: "File Search", description: "Toggle Regex", keys: "Mod+R", turn: "last" },

  collapseTerminal: {
    section: "Window",
    description: "Collapse Terminal",
    keys: "Ctrl+Backquote",
    turn: "first",
    inTerminal: true,
  },
  zoomIn: { section: "Window", description: "Zoom In", keys: "Mod++" },
  zoomOut: { section: "Window", description: "Zoom Out", keys: "Mod+-" },
  resetZoom: { section: "Window", description: "Reset Zoom", keys: "Mod+0" },
  closeModal: { section: "Window", description: "Close Modal/Dialog", keys: "Escape" },
  closeTab: { section: "Window", description: "Close Tab", keys: "Mod+W", turn: "first", inApp: true },
  reopenTab: {
    section: "Window",
    description: "Reopen Closed Tab",
    keys: "Mod+Shift+T",
    turn: "first",
    inApp: true,
  },
  newTab: { section: "Window", description: "New Chat", keys: "Mod+T", turn: "first", inApp: true },
  newWindow: { section: "Window", description: "New Window", keys: "Mod+N", turn: "first", inApp: true },
  openSettings: {
    section: "Window",
    description: "Open Settings",
    keys: "Mod+,",
    turn: "first",
    inApp: true,
  },
  nextTab: {
    section: "Window",
    description: "Next Tab / Pane",
    keys: { mac: "Mod+Alt+ArrowRight", other: "Alt+ArrowRight" },
    turn: "first",
    inTerminal: true,
    inApp: true,
    repeats: true,
  },
  prevTab: {
    section: "Window",
    description: "Previous Tab / Pane",
    keys: { mac: "Mod+Alt+ArrowLeft", other: "Alt+ArrowLeft" },
    turn: "first",
    inTerminal: true,
    inApp: true,
    repeats: true,
  },

  pasteToTerminal: { section: "Terminal", description: "Paste To Terminal", keys: "Mod+V" },
  newTerminal: {
    section: "Terminal",
    description: "New Terminal",
    keys: "Ctrl+Shift+Backquote",
    turn: "first",
    inTerminal: true,
  },
  splitTerminal: {
    section: "Terminal",
    description: "Split Terminal",
    // On other systems, Mod+Backslash would be Ctrl+\, which ends the program in the terminal.
    keys: { mac: "Mod+Backslash", other: "Ctrl+Shift+Digit5" },
    turn: "first",
    inTerminal: true,
  },
  focusNextPane: {
    section: "Terminal",
    description: "Focus Next Pane",
    keys: { mac: "Alt+Mod+ArrowRight", other: "Alt+ArrowRight" },
    turn: "first",
    inTerminal: true,
    repeats: true,
  },
  focusPrevPane: {
    section: "Terminal",
    description: "Focus Previous Pane",
    keys: { mac: "Alt+Mod+ArrowLeft", other: "Alt+ArrowLeft" },
    turn: "first",
    inTerminal: true,
    repeats: true,
  },
  killTerminal: {
    section: "Terminal",
    description: "Kill Terminal (when tabs focused)",
    keys: { mac: "Mod+Backspace", other: "Delete" },
    turn: "first",
  },
  focusTerminalTabs: {
    section: "Terminal",
    description: "Focus Terminal Tabs",
    keys: "Mod+Shift+Backslash",
    turn: "first",
    inTerminal: true,
  },

  modelPicker: { section: "Quick Switch", description: "Model Picker", keys: "Mod+Shift+/", turn: "first" },
  cycleMode: { section: "Quick Switch", description: "Cycle Mode", keys: "Mod+.", turn: "first" },
  fileNameSearch: {
    section: "Quick Switch",
    description: "File Name Search",
    keys: "Mod+E",
    turn: "first",
  },
  contentSearch: {
    section: "Quick Switch",
    description: "Content Search",
    keys: "Mod+Shift+E",
    turn: "first",
  },

  save: { section: "Editor", description: "Save File", keys: "Mod+S", turn: "first" },
  format: { section: "Editor", description: "Format Document", keys: "Shift+Alt+F" },
  find: { section: "Editor", description: "Find", keys: "Mod+F" },
  replace: { section: "Editor", description: "Replace", keys: { mac: "Alt+Mod+F", other: "Mod+H" } },
  commentLine: { section: "Editor", description: "Toggle Comment", keys: "Mod+/" },
  indentLine: { section: "Editor", description: "Indent Line", keys: "Tab" },
  outdentLine: { section: "Editor", description: "Outdent Line", keys: "Shift+Tab" },
  /** outside the editor, it undoes the last decision of a review */
  undo: { section: "Editor", description: "Undo", keys: "Mod+Z", turn: "last" },
  redo: { section: "Editor", description: "Redo", keys: { mac: "Mod+Shift+Z", other: "Mod+Y" } },
  goToLine: { section: "Editor", description: "Go to Line", keys: "Ctrl+G" },
  /** outside the editor, it selects the reply or preview that was clicked */
  selectAll: { section: "Editor", description: "Select All", keys: "Mod+A", turn: "last" },
  duplicateLine: { section: "Editor", description: "Duplicate Line", keys: "Shift+Alt+↑/↓" },
  moveLine: { section: "Editor", description: "Move Line", keys: "Alt+↑/↓" },
} satisfies Record<string, Shortcut>;

export type ShortcutId = keyof typeof SHORTCUTS;

export const shortcutOf = (id: ShortcutId): Shortcut => SHORTCUTS[id];
