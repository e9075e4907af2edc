import { isPressed, noteLayout } from "./isPressed";
import { isMac, keysHere } from "./platform";
import { isHeldBack } from "./questions";
import { SHORTCUTS, type ShortcutId, shortcutOf } from "./shortcuts";

/** Returns false for a key that it doesn't handle. */
type Run = (event: KeyboardEvent) => unknown;
type Surface = () => Element | null | undefined;

const takers = new Map<ShortcutId, { run: Run; surface?: Surface }[]>();
const surfaces: HTMLElement[] = [];

/**
 * Registers a handler for a shortcut until the returned function is called. With `surface`, it works only while that
 * element holds the keyboard.
 */
export function takeShortcut(id: ShortcutId, run: Run, surface?: Surface): () => void {
  openGate();
  const taker = { run, surface };
  // The newest handler gets the key first.
  takers.set(id, [taker, ...(takers.get(id) ?? [])]);
  return () =>
    void takers.set(
      id,
      (takers.get(id) ?? []).filter((other) => other !== taker),
    );
}

/** callbacks that wait until no surface is open */
const waiting = new Set<() => void>();

/** Blocks shortcuts behind a dialog, menu or other surface until the returned function is called. */
export function holdKeyboard(surface: HTMLElement): () => void {
  surfaces.push(surface);
  return () => {
    surfaces.splice(surfaces.indexOf(surface), 1);
    // Delayed, because the surface restores the focus right after this.
    setTimeout(() => {
      if (surfaces.length) return;
      for (const run of waiting) run();
      waiting.clear();
    });
  };
}

/** Calls `run` once no surface is open, unless the returned function is called first. */
export function whenUncovered(run: () => void): () => void {
  waiting.add(run);
  return () => void waiting.delete(run);
}

const isShown = (surface: HTMLElement) =>
  surface.isConnected &&
  !surface.closest("[inert]") &&
  surface.checkVisibility?.({ visibilityProperty: true }) !== false;

/** Whether a dialog, menu or other surface is open. */
export const isCovered = (): boolean => surfaces.some(isShown);

/** The top surface when the key was pressed. The key may have closed it by the time handlers check. */
let front: HTMLElement | undefined;

/** Whether the current key was pressed in a dialog, menu or other surface. */
export const isKeyForSurface = (): boolean => front !== undefined;

/** Elements for typing text. The code editor can only be recognised by its role. */
const TEXT = "input, textarea, select, [contenteditable]:not([contenteditable='false']), [role=textbox]";
const ASKING = "[role=dialog], [role=alertdialog], [role=menu]";

const isIn = ({ target }: Event, selector: string) =>
  target instanceof Element && target.closest(selector) !== null;

/** Whether the element takes text. Nothing may move the focus away from it without the user's action. */
export const isText = (element: Element | null): boolean => element?.closest(TEXT) != null;

/** Whether the key goes to a text field, a dialog or a menu. */
export const isKeyForText = (event: Event): boolean => isIn(event, `${TEXT}, ${ASKING}`);

const IDS = Object.keys(SHORTCUTS) as ShortcutId[];

/** The shortcut of the key that is being held. Until it's released, the key triggers no other shortcut. */
let begun: ShortcutId | undefined;

/** Returns whether the key is one of the shortcuts and was handled. */
function isTaken(event: KeyboardEvent, ids: readonly ShortcutId[]): boolean {
  return ids.some((id) => {
    const { keys, otherKeys, repeats } = shortcutOf(id);
    if (![keysHere(keys), otherKeys].some((pressed) => pressed && isPressed(event, pressed))) return false;
    if (event.repeat && !repeats) return id === begun;
    const present = (takers.get(id) ?? []).filter(({ surface }) => surface?.() === front);
    if (!present.some(({ run }) => run(event) !== false)) return false;
    begun = id;
    return true;
  });
}

const isBare = ({ ctrlKey, metaKey, altKey }: KeyboardEvent) => !ctrlKey && !metaKey && !altKey;

/** Letters that follow a shortcut, with shorter pauses than this, are meant for the field that the shortcut opens. */
const PAUSE_MS = 1000;
let typesUntil = 0;

/** Whether the key is such a letter. The field may still be loading, or the shortcut may open none. */
function isForNewField(event: KeyboardEvent): boolean {
  // An accent such as "`" is a "Dead" key on many keyboards.
  if (event.key.length > 1 && event.key !== "Dead") return false;
  const isLetter = isBare(event);
  if (isLetter && Date.now() > typesUntil) return false;
  typesUntil = Date.now() + PAUSE_MS;
  return isLetter;
}

function pass(event: KeyboardEvent, turn: "first" | "last"): void {
  if (isBare(event) && isKeyForText(event)) return;
  const isForProgram = !isMac() && isIn(event, ".xterm");
  const isForEditor = isIn(event, ".monaco-wrapper, .monaco-editor");
  const ids = IDS.filter((id) => {
    const { turn: own, inTerminal, notInEditor } = shortcutOf(id);
    return own === turn && !(isForProgram && !inTerminal) && !(isForEditor && notInEditor);
  });
  if (!isTaken(event, ids)) return;
  // The view in front has used the key, so no field opens.
  if (turn === "last") typesUntil = 0;
  event.preventDefault();
  // Not `stopImmediatePropagation`: other listeners of the window may still need to note the key.
  event.stopPropagation();
}

/**
 * Handles a key that an app's page didn't use. Pages could invent keys, so they count only right after a real user
 * action.
 */
export function pressInApp(key: KeyboardEventInit): void {
  if (!navigator.userActivation?.isActive) return;
  front = surfaces.findLast(isShown);
  isTaken(
    new KeyboardEvent("keydown", key),
    IDS.filter((id) => shortcutOf(id).inApp),
  );
}

/** Keys with which the browser would close or reload the window, or show a page or dialog of its own. */
const BROWSER_KEYS = "TWNRSOPUJH".split("").map((letter) => `Mod+${letter}`);
/** Keys that are kept from the browser even in a terminal. */
const LEAVING_KEYS = [
  ..."TWNRQ".split("").map((letter) => `Mod+Shift+${letter}`),
  "F5",
  ...["Alt+Home", "Alt+ArrowLeft", "Alt+ArrowRight"],
];

/** Returns whether the browser's own action for the key was prevented. */
function disarm(event: KeyboardEvent): boolean {
  // On a Mac, Alt with an arrow moves the caret by a word.
  const leaves = LEAVING_KEYS.some((key) => !(isMac() && key.startsWith("Alt")) && isPressed(event, key));
  const isForProgram = !isMac() && isIn(event, ".xterm");
  // In a dialog no view takes this key, so the browser would open its own search.
  const isHeld = front !== undefined && isPressed(event, "Mod+F");
  if (leaves || isHeld || (!isForProgram && BROWSER_KEYS.some((key) => isPressed(event, key)))) {
    event.preventDefault();
    return true;
  }
  return false;
}

let isOpen = false;

/** Listens to every key before all other code, and again after it. */
function openGate(): void {
  if (isOpen) return;
  isOpen = true;
  let isDisarmed = false;
  let isForOther = false;
  window.addEventListener(
    "keydown",
    (event) => {
      noteLayout(event);
      if (!event.repeat) begun = undefined;
      front = surfaces.findLast(isShown);
      if (isHeldBack(event)) {
        event.preventDefault();
        event.stopPropagation();
        return;
      }
      isForOther = isForNewField(event);
      pass(event, "first");
      isDisarmed = !event.defaultPrevented && disarm(event);
      // While an input method is active, Escape only discards its suggestion. It mustn't also close a dialog or stop a chat.
      if (event.isComposing && event.key === "Escape") event.stopImmediatePropagation();
    },
    { capture: true },
  );
  window.addEventListener("keydown", (event) => {
    // After `disarm`, `defaultPrevented` doesn't mean that a view has used the key. Such a view stops the event.
    if (!isForOther && (isDisarmed || !event.defaultPrevented)) pass(event, "last");
  });
  // Copying opens no field, so the next letter is meant for the view in front.
  window.addEventListener("copy", () => {
    typesUntil = 0;
  });
}
