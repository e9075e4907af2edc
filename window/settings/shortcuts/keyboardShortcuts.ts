/** Fixed when the window loads. */
const isMacPlatform = typeof navigator !== "undefined" && navigator.platform.toUpperCase().includes("MAC");
/**
 * Chosen once, so searchFiles lists "⌘" and "F" on a Mac but "Ctrl" and "F" elsewhere, also where
 * there is no navigator. Use it only where the Mac really swaps Ctrl for ⌘. Shortcuts that differ
 * in more than this glyph choose their whole key list by isMacPlatform: newTerminal keeps Control
 * on the Mac and writes it as "⌃", and killTerminal has "⌘" and "⌫" there but "Del" elsewhere.
 */
const modKeyGlyph = isMacPlatform ? "⌘" : "Ctrl";
/**
 * Option on the Mac, Alt elsewhere. Replacing the glyph isn't always enough: nextTab is "⌘", "⌥",
 * "→" on a Mac but just "Alt", "→" elsewhere. The same keys may also stand in several groups, as
 * focusNextPane lists those of nextTab, so keys don't identify a shortcut.
 */
const altKeyGlyph = isMacPlatform ? "⌥" : "Alt";

/**
 * One row of the list. It has no id of its own: in the table below, the property name, such as
 * "save", tells the shortcuts of a group apart. Changing keys here changes what is displayed, not
 * what a view reacts to, so both have to be edited together. A key that begins with "Right " has a
 * meaning in ShortcutGroups, which splits off that word and names the rest by itself.
 */
export interface KeyboardShortcut {
  /**
   * English text. ShortcutGroups hands it to t as the second argument, next to the catalogue key
   * made from the shortcut's id, so a new shortcut needs a description here even if the catalogue
   * names it.
   */
  description: string;
  /** pressed together */
  keys: readonly string[];
}

/** What the user is shown; each shortcut is handled by the view that owns it. */
export const KEYBOARD_SHORTCUTS: Readonly<Record<string, Readonly<Record<string, KeyboardShortcut>>>> = {
  "Diff Viewer": {
    scrollToPrevious: { description: "Previous File", keys: ["W"] },
    acceptHighlighted: { description: "Accept Selected File", keys: ["A"] },
    scrollToNext: { description: "Next File", keys: ["S"] },
    revertHighlighted: { description: "Revert Selected File", keys: ["D"] },
  },
  "Chat View": {
    enterPrompt: { description: "Enter Prompt", keys: ["↵"] },
    recordVoice: {
      description: "Record Voice (Push-to-talk)",
      keys: isMacPlatform ? ["Right ⌥"] : ["Right Ctrl"],
    },
    sendAgentToBackground: { description: "Send Latest Agent to Background", keys: [modKeyGlyph, "B"] },
  },
  "File Search": {
    searchFiles: { description: "Search Files", keys: [modKeyGlyph, "F"] },
    toggleCaseSensitive: { description: "Toggle Case Sensitive", keys: [modKeyGlyph, "I"] },
    toggleRegex: { description: "Toggle Regex", keys: [modKeyGlyph, "R"] },
  },
  Window: {
    collapseTerminal: { description: "Collapse Terminal", keys: [modKeyGlyph, "`"] },
    zoomIn: { description: "Zoom In", keys: [modKeyGlyph, "+"] },
    zoomOut: { description: "Zoom Out", keys: [modKeyGlyph, "-"] },
    resetZoom: { description: "Reset Zoom", keys: [modKeyGlyph, "0"] },
    closeModal: { description: "Close Modal/Dialog", keys: ["Esc"] },
    closeTab: { description: "Close Tab", keys: [modKeyGlyph, "W"] },
    openSettings: { description: "Open Settings", keys: [modKeyGlyph, ","] },
    nextTab: {
      description: "Next Tab / Pane",
      keys: isMacPlatform ? [modKeyGlyph, altKeyGlyph, "→"] : [altKeyGlyph, "→"],
    },
    prevTab: {
      description: "Previous Tab / Pane",
      keys: isMacPlatform ? [modKeyGlyph, altKeyGlyph, "←"] : [altKeyGlyph, "←"],
    },
  },
  Terminal: {
    pasteToTerminal: { description: "Paste To Terminal", keys: [modKeyGlyph, "V"] },
    newTerminal: {
      description: "New Terminal",
      keys: isMacPlatform ? ["⌃", "Shift", "`"] : ["Ctrl", "Shift", "`"],
    },
    splitTerminal: { description: "Split Terminal", keys: [modKeyGlyph, "\\"] },
    focusNextPane: {
      description: "Focus Next Pane",
      keys: isMacPlatform ? [altKeyGlyph, modKeyGlyph, "→"] : [altKeyGlyph, "→"],
    },
    focusPrevPane: {
      description: "Focus Previous Pane",
      keys: isMacPlatform ? [altKeyGlyph, modKeyGlyph, "←"] : [altKeyGlyph, "←"],
    },
    killTerminal: {
      description: "Kill Terminal (when tabs focused)",
      keys: isMacPlatform ? [modKeyGlyph, "⌫"] : ["Del"],
    },
    focusTerminalTabs: { description: "Focus Terminal Tabs", keys: [modKeyGlyph, "Shift", "\\"] },
  },
  "Quick Switch": {
    modelPicker: { description: "Model Picker", keys: [modKeyGlyph, "Shift", "/"] },
    cycleMode: { description: "Cycle Mode", keys: [modKeyGlyph, "."] },
    fileNameSearch: { description: "File Name Search", keys: [modKeyGlyph, "E"] },
    contentSearch: { description: "Content Search", keys: [modKeyGlyph, "Shift", "E"] },
  },
  Editor: {
    save: { description: "Save File", keys: [modKeyGlyph, "S"] },
    format: { description: "Format Document", keys: ["Shift", altKeyGlyph, "F"] },
    find: { description: "Find", keys: [modKeyGlyph, "F"] },
    replace: { description: "Replace", keys: [modKeyGlyph, "H"] },
    commentLine: { description: "Toggle Comment", keys: [modKeyGlyph, "/"] },
    indentLine: { description: "Indent Line", keys: ["Tab"] },
    outdentLine: { description: "Outdent Line", keys: ["Shift", "Tab"] },
    undo: { description: "Undo", keys: [modKeyGlyph, "Z"] },
    redo: { description: "Redo", keys: isMacPlatform ? [modKeyGlyph, "Shift", "Z"] : [modKeyGlyph, "Y"] },
    goToLine: { description: "Go to Line", keys: [modKeyGlyph, "G"] },
    selectAll: { description: "Select All", keys: [modKeyGlyph, "A"] },
    duplicateLine: { description: "Duplicate Line", keys: ["Shift", altKeyGlyph, "↑/↓"] },
    moveLine: { description: "Move Line", keys: [altKeyGlyph, "↑/↓"] },
  },
};

/** The name of a section in the text catalogue: "Quick Switch" is "quickSwitch". */
export const toSectionKey = (title: string): string =>
  (title.charAt(0).toLowerCase() + title.slice(1)).replace(/\s/g, "");
