import { ToolError } from "../../agent/tools/tool";
import { pause } from "../../async/linkedAbort";
import { callInPage } from "../pages/callInPage";
import { characterKey, pressEditKey, pressKey, readKey } from "../pages/keys";
import { chooseOption } from "../pages/pageWatcher";
import type { WebPage } from "../pages/webPage";
import { callWithElement, reach } from "./elements";
import type { PageElement } from "./references";

export interface Act {
  page: WebPage;
  element?: PageElement;
  text?: string;
  key?: string;
  signal: AbortSignal;
}

const WAIT_MS = 15_000;
/** A longer text goes in at once, as if pasted. */
const MOST_KEYS = 200;

function given<Value>(value: Value | undefined, name: string): Value {
  if (value === undefined) throw new ToolError(`This action needs "${name}".`);
  return value;
}

const point = async (page: WebPage, send: () => Promise<unknown>) => (await page.shutter.point(send)).answer;

async function hover({ page, element }: Act): Promise<{ x: number; y: number }> {
  const place = await reach(given(element, "ref"));
  await point(page, () => page.session.send("Input.dispatchMouseEvent", { type: "mouseMoved", ...place }));
  return place;
}

async function focus(element: PageElement): Promise<void> {
  await reach(element);
  await element.session.send("DOM.focus", { backendNodeId: element.backendNodeId });
}

async function click(act: Act): Promise<void> {
  const isList = (element: Element) => element.localName === "select";
  const place = await hover(act);
  if (await callWithElement(given(act.element, "ref"), isList))
    throw new ToolError('Choose from this list with the action "select".');
  const press = { ...place, button: "left", clickCount: 1 } as const;
  // Together, so that the button doesn't stay down behind a dialog.
  await point(act.page, () =>
    Promise.all([
      act.page.session.send("Input.dispatchMouseEvent", { type: "mousePressed", buttons: 1, ...press }),
      act.page.session.send("Input.dispatchMouseEvent", { type: "mouseReleased", ...press }),
    ]),
  );
}

async function type({ page: { session }, element, text, signal }: Act): Promise<void> {
  const characters = [...given(text, "text")];
  const field = given(element, "ref");
  await focus(field);
  if (!(await callWithElement(field, (element: Element) => element.matches(":read-write"))))
    throw new ToolError(`${field.label} takes no text.`);
  await pressEditKey(session, "selectAll");
  if (characters.length === 0) return pressKey(session, given(readKey("Backspace"), "key"));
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
  const byLabel = options.findIndex(([label]) => label === wanted);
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
    // A page between two documents can't be asked.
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

/** What BrowserAct does on a page that runs. Real input, since scripts miss what frameworks listen for. */
export const ACTIONS = {
  click,
  type,
  press,
  select,
  hover,
  scroll,
  back,
  reload: ({ page }: Act) => page.navigation.go("reload"),
  wait,
} satisfies Record<string, (act: Act) => Promise<unknown>>;
