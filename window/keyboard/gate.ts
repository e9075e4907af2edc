import { isPressed, noteLayout } from "./isPressed";
import { isMac, keysHere } from "./platform";
import { isHeldBack } from "./questions";
import { SHORTCUTS, type ShortcutId, shortcutOf } from "./shortcuts";

/** Answers false for a key that it leaves to others. */
type Run = (event: KeyboardEvent) => unknown;
type Surface = () => Element | null | undefined;

const takers = new Map<ShortcutId, { run: Run; surface?: Surface }[]>();
const surfaces: HTMLElement[] = [];

/** Has a shortcut do something until the returned function is called; with a surface, while that holds the keyboard. */
export function takeShortcut(id: ShortcutId, run: Run, surface?: Surface): () => void {
  openGate();
  const taker = { run, surface };
  // The newest has the key first.
  takers.set(id, [taker, ...(takers.get(id) ?? [])]);
  return () =>
    void takers.set(
      id,
      (takers.get(id) ?? []).filter((other) => other !== taker),
    );
}

/** those who wait until no surface holds the keyboard */
const waiting = new Set<() => void>();

/** Until the returned function is called, no shortcut acts behind the surface. */
export function holdKeyboard(surface: HTMLElement): () => void {
  surfaces.push(surface);
  return () => {
    surfaces.splice(surfaces.indexOf(surface), 1);
    // The surface gives its focus back right after this.
    setTimeout(() => {
      if (surfaces.length) return;
      for (const run of waiting) run();
      waiting.clear();
    });
  };
}

/** Runs it once whatever lies over the window has gone, unless the returned function is called before. */
export function whenUncovered(run: () => void): () => void {
  waiting.add(run);
  return () => void waiting.delete(run);
}

const isShown = (surface: HTMLElement) =>
  surface.isConnected &&
  !surface.closest("[inert]") &&
  surface.checkVisibility?.({ visibilityProperty: true }) !== false;

/** The surface that lay in front when the key came. The key may have closed it by the time others ask. */
let front: HTMLElement | undefined;

/** Whether the key that is under way was pressed in a dialog, a menu or another surface over the window. */
export const isKeyForSurface = (): boolean => front !== undefined;

/** What takes text: the browser's fields, and the code editor, which is only a textbox by its role. */
const TEXT = "input, textarea, select, [contenteditable]:not([contenteditable='false']), [role=textbox]";
const ASKING = "[role=dialog], [role=alertdialog], [role=menu]";

const isIn = ({ target }: Event, selector: string) =>
  target instanceof Element && target.closest(selector) !== null;

/** Whether the focus stands in a text: nothing that comes by itself may take it from there. */
export const isText = (element: Element | null): boolean => element?.closest(TEXT) != null;

/** Whether the key goes to somebody who writes, or answers something that lies over a part of the window. */
export const isKeyForText = (event: Event): boolean => isIn(event, `${TEXT}, ${ASKING}`);

const IDS = Object.keys(SHORTCUTS) as ShortcutId[];

/** The shortcut that the pressed key has set off. As long as the key is held, it sets off no other one. */
let begun: ShortcutId | undefined;

/** Answers whether one of the shortcuts was pressed and a view took it. */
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

function pass(event: KeyboardEvent, turn: "first" | "last"): void {
  const isBare = !event.ctrlKey && !event.metaKey && !event.altKey;
  if (isBare && isKeyForText(event)) return;
  const isForProgram = !isMac() && isIn(event, ".xterm");
  const isForEditor = isIn(event, ".monaco-wrapper, .monaco-editor");
  const ids = IDS.filter((id) => {
    const { turn: own, inTerminal, notInEditor } = shortcutOf(id);
    return own === turn && !(isForProgram && !inTerminal) && !(isForEditor && notInEditor);
  });
  if (!isTaken(event, ids)) return;
  event.preventDefault();
  // Listeners beside this one may still note that a key was pressed.
  event.stopPropagation();
}

/**
 * Takes a key that an app's page reports because it didn't use it. A page could make keys up, so they count only right
 * after the user did something.
 */
export function pressInApp(key: KeyboardEventInit): void {
  if (!navigator.userActivation?.isActive) return;
  front = surfaces.findLast(isShown);
  isTaken(
    new KeyboardEvent("keydown", key),
    IDS.filter((id) => shortcutOf(id).inApp),
  );
}

/** They would close or reload the window, leave its page, or open one of the browser's own. */
const BROWSER_KEYS = "TWNRSOPUJH".split("").map((letter) => `Mod+${letter}`);
/** No program in a terminal ever gets these. */
const LEAVING_KEYS = [
  ..."TWNRQ".split("").map((letter) => `Mod+Shift+${letter}`),
  "F5",
  ...["Alt+Home", "Alt+ArrowLeft", "Alt+ArrowRight"],
];

/** Answers whether it had to keep the key from the browser. */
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

/** Hears every key before any part of the window does, and again after all of them. */
function openGate(): void {
  if (isOpen) return;
  isOpen = true;
  let isDisarmed = false;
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
      pass(event, "first");
      isDisarmed = !event.defaultPrevented && disarm(event);
    },
    { capture: true },
  );
  window.addEventListener("keydown", (event) => {
    // A view that uses one of the browser's keys itself has stopped the event before this.
    if (isDisarmed || !event.defaultPrevented) pass(event, "last");
  });
}
