import { ToolError } from "../../agent/tools/tool";
import { pause } from "../../async/linkedAbort";
import { callInPage } from "../pages/callInPage";
import { characterKey, pressEditKey, pressKey, readKey } from "../pages/keys";
import { chooseOption } from "../pages/pageWatcher";
import { sendPointer } from "../pages/pointer";
import type { WebPage } from "../pages/webPage";
import { areaOf, callWithElement, middleOf, reach } from "./elements";
import type { PageElement } from "./references";

export interface Act {
  page: WebPage;
  element?: PageElement;
  /** where to drag `element` */
  target?: PageElement;
  text?: string;
  key?: string;
  signal: AbortSignal;
}

const WAIT_MS = 15_000;
/** A drag moves the pointer in steps. If the pointer jumped, pages would take the drag for a click. */
const DRAG_STEPS = 12;
const DRAG_STEP_MS = 20;
/** The longest text that is typed key by key. Longer text is pasted at once. */
const MOST_KEYS = 200;

function given<Value>(value: Value | undefined, name: string): Value {
  if (value === undefined) throw new ToolError(`This action needs "${name}".`);
  return value;
}

const point = async (page: WebPage, send: () => Promise<unknown>) => (await page.shutter.point(send)).answer;

async function moveTo({ page, element }: Act): Promise<{ x: number; y: number }> {
  const place = await reach(given(element, "ref"));
  await point(page, () => sendPointer(page, { type: "mouseMoved", ...place }));
  return place;
}

async function hover(act: Act): Promise<void> {
  if (act.page.isHandheld)
    throw new ToolError("A phone or tablet has no pointer that could rest on something. Click instead.");
  await moveTo(act);
}

async function focus(element: PageElement): Promise<void> {
  await reach(element);
  await element.session.send("DOM.focus", { backendNodeId: element.backendNodeId });
}

async function click(act: Act): Promise<void> {
  const isList = (element: Element) => element.localName === "select";
  const place = await moveTo(act);
  if (await callWithElement(given(act.element, "ref"), isList))
    throw new ToolError('Choose from this list with the action "select".');
  const press = { ...place, button: "left", clickCount: 1 } as const;
  // If the press opens a dialog, the browser answers only after the dialog is closed. So the release is sent at once,
  // without waiting for that answer.
  await point(act.page, () =>
    Promise.all([
      sendPointer(act.page, { type: "mousePressed", buttons: 1, ...press }),
      sendPointer(act.page, { type: "mouseReleased", ...press }),
    ]),
  );
}

async function drag(act: Act): Promise<void> {
  const { page, signal } = act;
  const target = given(act.target, "to");
  await reach(target);
  const from = await moveTo(act);
  const to = middleOf(await areaOf(target));
  const { width, height } = page.size;
  if (to.x < 0 || to.y < 0 || to.x * page.scale > width || to.y * page.scale > height)
    throw new ToolError("The two don't fit into the view together. Use BrowserSetViewport for a larger one.");
  const held = { button: "left", buttons: 1, clickCount: 1 } as const;
  await point(page, () => sendPointer(page, { type: "mousePressed", ...from, ...held }));
  let place = from;
  try {
    for (let step = 1; step <= DRAG_STEPS; step++) {
      await pause(DRAG_STEP_MS, signal);
      const part = step / DRAG_STEPS;
      place = { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part };
      await point(page, () => sendPointer(page, { type: "mouseMoved", ...place, ...held }));
    }
  } finally {
    const release = { ...place, button: "left", clickCount: 1 } as const;
    await point(page, () => sendPointer(page, { type: "mouseReleased", ...release }));
  }
}

/**
 * Whether one can type into the focused element. A frame from another site counts as such an element, since its content
 * can't be read.
 */
function takesText(): boolean {
  let focused = document.activeElement;
  for (
    let inner = focused;
    inner;
    inner = (inner as HTMLIFrameElement).contentDocument?.activeElement ?? null
  )
    focused = inner;
  if (!focused) return false;
  return focused.matches(":read-write") || !focused.matches("html, body, a, button, select, input, textarea");
}

/**
 * Sets a date, time, colour or slider field, where typed keys aren't reliable. Returns whether the field accepted the
 * text, or undefined for other fields.
 */
function pickValue(input: HTMLInputElement, text: string): boolean | undefined {
  if (input.readOnly || !/^(date|datetime-local|month|week|time|color|range)$/.test(input.type))
    return undefined;
  const before = input.value;
  // Some frameworks replace the setter of the field's value, and then ignore a value that a script sets. So this calls
  // the browser's own setter.
  const set = (value: string) =>
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(input, value);
  set(text);
  if (input.value !== text) {
    set(before);
    return false;
  }
  for (const type of ["input", "change"]) input.dispatchEvent(new Event(type, { bubbles: true }));
  return true;
}

/** Types into the given field, or where the cursor is if no field is given. */
async function type({ page: { session }, element: field, text, signal }: Act): Promise<void> {
  const characters = [...given(text, "text")];
  if (field) {
    await focus(field);
    const isPicked = await callWithElement(field, pickValue, characters.join(""));
    if (isPicked === false)
      throw new ToolError(
        `${field.label} doesn't take that. Write a day as "2026-05-31", a time as "18:30", both with a "T", a colour as "#ff0000", and a slider's place as a number within its limits.`,
      );
    if (isPicked) return;
    if (!(await callWithElement(field, (element: Element) => element.matches(":read-write"))))
      throw new ToolError(`${field.label} takes no text.`);
    await pressEditKey(session, "selectAll");
    if (characters.length === 0) return pressKey(session, given(readKey("Backspace"), "key"));
  } else if (!(await callInPage(session, takesText)))
    throw new ToolError(
      'There is no cursor, so nothing was typed. Give the "ref" of a field, or click it first.',
    );
  if (characters.length > MOST_KEYS || /[\n\r\t]/.test(text ?? ""))
    return session.send("Input.insertText", { text: characters.join("") });
  for (const character of characters) {
    signal.throwIfAborted();
    await pressKey(session, characterKey(character));
  }
}

async function press({ page, element, key }: Act): Promise<void> {
  const pressed = readKey(given(key, "key"));
  if (!pressed) throw new ToolError(`"${key}" is no key. Write "Enter", "ArrowDown", "a" or "Control+a".`);
  if (element) await focus(element);
  await pressKey(page.session, pressed);
}

async function select({ element, text }: Act): Promise<void> {
  const list = given(element, "ref");
  const wanted = given(text, "text");
  await focus(list);
  const options = await callWithElement(list, (select: HTMLSelectElement) =>
    [...(select.options ?? [])].map(({ label, value, disabled }) => (disabled ? [] : [label, value])),
  );
  if (options.length === 0)
    throw new ToolError(`${list.label} is no list of the browser's own. Click it, then its option.`);
  // Prices and the like hold spaces that break no line. Nobody can tell them from others.
  const withSpaces = (label = "") => label.replace(/\s/g, " ");
  const byLabel = options.findIndex(([label]) => withSpaces(label) === withSpaces(wanted));
  const index = byLabel >= 0 ? byLabel : options.findIndex(([, value]) => value === wanted);
  if (index < 0)
    throw new ToolError(
      `There is no such option, only ${JSON.stringify(options.flatMap(([label]) => label ?? []))}.`,
    );
  await callWithElement(list, chooseOption, index);
}

async function scroll({ page, element, text }: Act): Promise<void> {
  const { width, height } = page.size;
  const place = element ? await reach(element) : { x: width / 2, y: height / 2 };
  const direction = text ?? (element ? undefined : "down");
  if (!direction) return;
  if (direction !== "up" && direction !== "down") throw new ToolError('"text" must be "up" or "down".');
  const yDistance = height * (direction === "up" ? 0.8 : -0.8);
  await point(page, () =>
    page.session.send("Input.synthesizeScrollGesture", {
      ...place,
      yDistance,
      speed: 20_000,
      gestureSourceType: "mouse",
    }),
  );
}

async function wait({ page, text, signal }: Act): Promise<void> {
  const wanted = given(text, "text");
  // biome-ignore lint/performance/useDomNodeTextContent: hidden text doesn't count
  const shows = (text: string) => document.body.innerText.includes(text);
  for (const end = Date.now() + WAIT_MS; Date.now() < end; await pause(150, signal)) {
    const sessions = [page.session, ...page.frames.values()];
    // While a page changes to another document, the call fails.
    const answers = await Promise.all(
      sessions.map((session) => callInPage(session, shows, wanted).catch(() => false)),
    );
    if (answers.includes(true)) return;
  }
  throw new ToolError(`${JSON.stringify(wanted)} didn't appear within ${WAIT_MS / 1000} s.`);
}

async function back({ page }: Act): Promise<void> {
  if (!(await page.navigation.go("back"))) throw new ToolError("There is no page to go back to.");
}

/**
 * The actions of the tool BrowserAct. They send real input where possible, since frameworks can miss a script's
 * changes.
 */
export const ACTIONS = {
  click,
  drag,
  type,
  press,
  select,
  hover,
  scroll,
  back,
  reload: ({ page }: Act) => page.navigation.go("reload"),
  wait,
} satisfies Record<string, (act: Act) => Promise<unknown>>;
