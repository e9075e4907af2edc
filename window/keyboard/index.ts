/**
 * Keyboard shortcuts that work wherever the focus is. `shortcuts.ts` lists all of them, also for display, and `gate.ts`
 * has the one listener for them. Views handle a shortcut with `useShortcut`. Dialogs and menus block shortcuts behind
 * them with `holdKeyboard`.
 */

export {
  holdKeyboard,
  isCovered,
  isKeyForSurface,
  isKeyForText,
  isText,
  pressInApp,
  takeShortcut,
  whenUncovered,
} from "./gate";
export { isPressed } from "./isPressed";
export { keysOf, listedShortcuts } from "./listedShortcuts";
export { isMac, modifierKey } from "./platform";
export {
  findUnread,
  holdUnread,
  isInMessage,
  isTyping,
  readsOnAt,
  settle,
  showStart,
  whenRested,
} from "./questions";
export { useShortcut } from "./useShortcut";
export { viewOf } from "./viewOf";
