/**
 * The keys that work wherever the focus is. `shortcuts.ts` is the table of all shortcuts, from which the user's
 * lists are drawn too, and `gate.ts` the one listener that hears them. A view takes a key with `useShortcut`,
 * and whatever lies over the window holds the keyboard with `holdKeyboard`, which the kit's dialogs and menus do.
 */

export {
  holdKeyboard,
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
export { findUnread, holdUnread, isTyping, readsOnAt, settle, whenRested } from "./questions";
export { useShortcut } from "./useShortcut";
export { viewOf } from "./viewOf";
