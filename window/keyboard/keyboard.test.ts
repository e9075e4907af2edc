// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { holdKeyboard, takeShortcut } from "./gate";
import { isPressed } from "./isPressed";
import { keysHere } from "./platform";
import { SHORTCUTS, type ShortcutId, shortcutOf } from "./shortcuts";

/**
 * `pass` picks shortcuts by their `turn`, so one without it gets no handler called by the
 * listener, and a press couldn't test it.
 */
const IDS = (Object.keys(SHORTCUTS) as ShortcutId[]).filter((id) => shortcutOf(id).turn);

const CODES: Record<string, string> = { ",": "Comma", ".": "Period", "/": "Slash" };
const RUSSIAN: Record<string, string> = Object.fromEntries(
  [..."qwertyuiopasdfghjklzxcvbnm,./"].map((key, index) => [
    key,
    [..."йцукенгшщзфывапролдячсмитьбю."][index],
  ]),
);
/** Where a French keyboard has the keys that lie elsewhere on an English one; "." and "/" need Shift there. */
const FRENCH: Record<string, KeyboardEventInit> = {
  a: { code: "KeyQ" },
  w: { code: "KeyZ" },
  ",": { code: "KeyM" },
  ".": { code: "Comma", shiftKey: true },
  "/": { code: "Period", shiftKey: true },
};

/**
 * `eventOf` spreads the result over its own fields, so a layout can replace the code and Shift.
 * The French "." comes from Comma with Shift, even for a shortcut that is listed without Shift.
 */
const LAYOUTS: Record<string, (key: string, hasShift: boolean) => KeyboardEventInit> = {
  English: (key, hasShift) => ({ key: key === "/" && hasShift ? "?" : key }),
  "English with Caps Lock": (key) => ({ key: key.toUpperCase() }),
  French: (key) => ({ key, ...FRENCH[key] }),
  Russian: (key, hasShift) => ({ key: key === "/" && hasShift ? "," : (RUSSIAN[key] ?? key) }),
};

/** What the browser tells when somebody presses the keys that a shortcut is listed with. */
function eventOf(keys: string, layout: string): KeyboardEvent {
  // `isPressed` recognises this key by `location` 2, which the general way below doesn't set.
  if (keys === "Right Ctrl")
    return new KeyboardEvent("keydown", {
      key: "Control",
      location: 2,
      ctrlKey: true,
      bubbles: true,
      cancelable: true,
    });
  const held = keys.split("+");
  const key = held.pop() as string;
  const isCode = /^(Back|Digit)/.test(key);
  const character = key.length === 1 ? key.toLowerCase() : key;
  // Mod is pressed as Ctrl, which `isPressed` accepts only where `isMac()` is false. In the
  // English layout, "Mod+Shift+E" becomes the code "KeyE" and the key "e" with Ctrl and Shift.
  return new KeyboardEvent("keydown", {
    code: isCode || key.length > 1 ? key : (CODES[key] ?? `Key${key}`),
    ctrlKey: held.includes("Mod") || held.includes("Ctrl"),
    altKey: held.includes("Alt"),
    shiftKey: held.includes("Shift"),
    ...(isCode || key.length > 1 ? { key } : LAYOUTS[layout](character, held.includes("Shift"))),
    bubbles: true,
    cancelable: true,
  });
}

let taken: ShortcutId[];
let ends: (() => void)[];
beforeEach(() => {
  // Only the clock is faked. The gate compares `Date.now()` with the end of a pause, and `press`
  // can move that time without waiting.
  vi.useFakeTimers({ toFake: ["Date"] });
  taken = [];
  // `void` makes the handler return undefined, which counts as handled. Only false would leave the
  // key to others.
  ends = IDS.map((id) => takeShortcut(id, () => void taken.push(id)));
  document.body.innerHTML =
    '<p></p><textarea></textarea><div class="xterm"><i></i></div><div class="monaco-editor"><b role="textbox"></b></div><aside></aside>';
});
afterEach(() => {
  // The gate keeps its handlers in the module, so they would outlast the test.
  for (const end of ends) end();
  vi.useRealTimers();
});

/**
 * By default a press comes 2000 ms after the previous one. That is longer than the gate's pause of
 * 1000 ms, so a single letter isn't held back for a field that the previous shortcut may open.
 */
const press = (id: ShortcutId, layout = "English", target = "p", pause = 2000) => {
  vi.setSystemTime(Date.now() + pause);
  taken = [];
  const event = eventOf(keysHere(shortcutOf(id).keys), layout);
  document.querySelector(target)?.dispatchEvent(event);
  return { taken, isPrevented: event.defaultPrevented };
};
/** Two rows of the table with the same keys: the terminal's panes have them inside its panel. */
const expected = (id: ShortcutId) =>
  ({ focusNextPane: "nextTab", focusPrevPane: "prevTab" })[id as string] ?? id;

test.each(Object.keys(LAYOUTS))("every listed key does what it is listed for on a keyboard: %s", (layout) => {
  // A key with a letter tells the layout, as it does before most shortcuts.
  press("closeTab", layout);
  // The id is in both values so that a failure names its shortcut.
  for (const id of IDS)
    expect([id, press(id, layout)]).toEqual([id, { taken: [expected(id)], isPrevented: true }]);
});

test.each([
  ["Hebrew", "'"],
  ["Hindi", "ै"],
  ["Thai", "ไ"],
])("the first key after a change of layout closes the tab, not the window: %s", (_, key) => {
  // Sets the layout to Latin, so the next key must correct this itself. `noteLayout` runs before
  // the shortcuts are compared, and from then on the code "KeyW" counts as "w", whatever character
  // comes with it.
  press("closeTab");
  taken = [];
  const event = new KeyboardEvent("keydown", { key, code: "KeyW", ctrlKey: true, cancelable: true });
  window.dispatchEvent(event);
  expect([taken, event.defaultPrevented]).toEqual([["closeTab"], true]);
});

test("the first key after a change to a French layout is the one that it says", () => {
  const pressFirst = (init: KeyboardEventInit) => {
    // Each case starts from a layout without Latin letters, where a key would count by its
    // position.
    press("closeTab", "Russian");
    taken = [];
    window.dispatchEvent(new KeyboardEvent("keydown", { ctrlKey: true, ...init }));
    return taken;
  };
  // By position this would be "," and open the settings. "Comma;" is one of the `MOVED_SIGNS`, so
  // the sign itself counts, and no shortcut has it.
  expect(pressFirst({ key: ";", code: "Comma" })).toEqual([]);
  expect(pressFirst({ key: ",", code: "KeyM" })).toEqual(["openSettings"]);
  // The shortcut is matched although Shift is held, because a Latin layout may have "." only with
  // Shift.
  expect(pressFirst({ key: ".", code: "Comma", shiftKey: true })).toEqual(["cycleMode"]);
});

test("another key in the place of a letter isn't that letter", () => {
  // `isPressed` doesn't detect the layout itself. If an earlier test had left a Russian one, "z"
  // at "KeyW" would count as "w".
  press("closeTab");
  const key = (init: KeyboardEventInit) => new KeyboardEvent("keydown", { ctrlKey: true, ...init });
  expect(isPressed(key({ key: "z", code: "KeyW" }), "Mod+W")).toBe(false);
  expect(isPressed(key({ key: ";", code: "Comma" }), "Mod+,")).toBe(false);
  expect(isPressed(key({ key: "w", code: "KeyW", altKey: true }), "Mod+W")).toBe(false);
});

test("a British keyboard has its own key for a backslash", () => {
  const key = { key: "|", code: "IntlBackslash", ctrlKey: true, shiftKey: true };
  expect(isPressed(new KeyboardEvent("keydown", key), "Mod+Shift+Backslash")).toBe(true);
});

test("a key that is held belongs to whoever had its first press", () => {
  let isWanted = false;
  const end = takeShortcut("undo", () => isWanted);
  // One first press and two repeats. Ctrl+Z isn't one of the `BROWSER_KEYS`, so it is prevented
  // only if a handler takes it.
  const hold = () =>
    [false, true, true].map((repeat) => {
      const init = { key: "z", code: "KeyZ", ctrlKey: true, repeat, bubbles: true, cancelable: true };
      const event = new KeyboardEvent("keydown", init);
      document.body.dispatchEvent(event);
      return event.defaultPrevented;
    });
  // These handlers accept every press and would hide the answer of the one above. Ending them
  // again in `afterEach` does no harm.
  for (const other of ends) other();
  expect(hold()).toEqual([false, false, false]);
  isWanted = true;
  expect(hold()).toEqual([true, true, true]);
  end();
});

test("no key acts behind what lies over the window, and the browser doesn't take it either", () => {
  const surface = document.querySelector("aside") as HTMLElement;
  const release = holdKeyboard(surface);
  const endOwn = takeShortcut(
    "closeTab",
    () => void taken.push("closeTab"),
    () => surface,
  );
  // A handler runs only if its surface is the one in front, so the handlers without a surface are
  // passed over.
  for (const id of IDS) expect([id, press(id).taken]).toEqual([id, id === "closeTab" ? [id] : []]);
  // No handler runs for these keys, but `disarm` still prevents the browser's own action.
  for (const id of ["newTab", "save", "toggleRegex", "newWindow", "searchFiles"] as const)
    expect(press(id).isPrevented).toBe(true);
  // An inert surface doesn't count as shown, so the shortcuts work again before `release` is
  // called.
  surface.setAttribute("inert", "");
  expect(press("newTab").taken).toEqual(["newTab"]);
  release();
  endOwn();
});

test("a terminal, the editor and a text have their own keys", () => {
  const left = (target: string) => IDS.filter((id) => press(id, "English", target).taken.length > 0);
  expect(left(".xterm i")).toEqual(IDS.filter((id) => shortcutOf(id).inTerminal));
  // The browser would close the window, and no program ever hears of it.
  expect(press("reopenTab", "English", ".xterm i").isPrevented).toBe(true);
  // Shortcuts without Ctrl, Cmd or Alt. `pass` leaves such keys to the element that takes the
  // text.
  const ofText = [
    "scrollToPrevious",
    "acceptHighlighted",
    "scrollToNext",
    "revertHighlighted",
    "killTerminal",
  ] as const;
  const kept = (target: string) => IDS.filter((id) => !left(target).includes(id)).toSorted();
  expect(kept("textarea")).toEqual(ofText.toSorted());
  // The element has the role of a text field, so the same keys are kept, and `notInEditor` adds
  // one more.
  expect(kept(".monaco-editor b")).toEqual([...ofText, "searchFiles"].toSorted());
});

test("letters typed after a shortcut decide on nothing, since they are meant for what it opens", () => {
  const type = (id: ShortcutId, pause: number) => press(id, "English", "p", pause).taken;
  for (const opens of ["searchFiles", "modelPicker"] as const) {
    press(opens);
    // Each letter extends the pause. The shortcut holds letters until 1000 ms, the first one at
    // 700 moves this to 1700, and the second at 1400 is therefore still held. The last comes 2000
    // ms later and is free.
    const typed = [type("revertHighlighted", 700), type("acceptHighlighted", 700)];
    expect([...typed, type("revertHighlighted", 2000)]).toEqual([[], [], ["revertHighlighted"]]);
  }
  // A shortcut that is handled in the last turn sets `typesUntil` to 0, so a letter counts even
  // 100 ms later.
  press("undo");
  expect(type("acceptHighlighted", 100)).toEqual(["acceptHighlighted"]);
  // This key starts a pause like any other with Ctrl, and the copy event after it ends the pause.
  document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "c", ctrlKey: true, bubbles: true }));
  document.body.dispatchEvent(new Event("copy", { bubbles: true }));
  expect(type("acceptHighlighted", 100)).toEqual(["acceptHighlighted"]);
});

test("a key that something nearer has used does nothing else", () => {
  const use = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  // The body lies between the gate's two turns: the capturing listener has already run, and the
  // stopped event never gets to the bubbling one.
  document.body.addEventListener("keydown", use);
  expect(press("toggleRegex").taken).toEqual([]);
  expect(press("acceptHighlighted").taken).toEqual([]);
  document.body.removeEventListener("keydown", use);
});

test("an Escape that only discards the suggestion of an input method reaches no view", () => {
  const heard: boolean[] = [];
  const hear = ({ isComposing }: KeyboardEvent) => void heard.push(isComposing);
  // The gate's listener was added first, in `beforeEach`, so it runs before this one on the same
  // target and phase and can stop the event for it.
  window.addEventListener("keydown", hear, true);
  for (const isComposing of [true, false])
    document
      .querySelector("textarea")
      ?.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", isComposing, bubbles: true }));
  window.removeEventListener("keydown", hear, true);
  expect(heard).toEqual([false]);
});
