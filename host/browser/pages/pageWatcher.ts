import type { PageArea, SelectOption } from "../../../contract";
import type { Session } from "../../chromium/protocol";
import { unheeded } from "./waiting";

/** What neither the pictures nor the protocol's events tell of a page. */
export type PageReport =
  | { type: "title"; title: string }
  | { type: "icon"; address: string }
  | { type: "cursor"; cursor: string }
  | { type: "select"; options: SelectOption[]; place?: PageArea };

const WORLD = "vantre";
const BINDING = "reportToVantre";

/** Runs the watcher in every frame of a session, in a world that the page's own scripts can't reach. */
export function watchPage(
  session: Session,
  hear: (report: PageReport, chooseOption: (index: number) => void) => void,
): Promise<unknown> {
  session.on("Runtime.bindingCalled", ({ name, payload, executionContextId: contextId }) => {
    if (name !== BINDING) return;
    hear(JSON.parse(payload), (index) =>
      unheeded(session.send("Runtime.evaluate", { expression: `chooseOption(${Number(index)})`, contextId })),
    );
  });
  return Promise.all([
    session.send("Runtime.addBinding", { name: BINDING, executionContextName: WORLD }),
    session.send("Page.addScriptToEvaluateOnNewDocument", {
      source: `globalThis.chooseOption = (${watcher})((report) => ${BINDING}(JSON.stringify(report)), ${chooseOption})`,
      worldName: WORLD,
      runImmediately: true,
    }),
  ]);
}

/** Runs in the page: does what picking from the list does. */
export function chooseOption(select: HTMLSelectElement, index: number): void {
  if (select.selectedIndex === index) return;
  select.selectedIndex = index;
  for (const type of ["input", "change"]) select.dispatchEvent(new Event(type, { bubbles: true }));
}

/** Runs in the page. */
function watcher(report: (report: PageReport) => void, choose: typeof chooseOption): (index: number) => void {
  const isTop = window === top;
  const told = new Map<string, string>();
  function reportChange(change: PageReport): void {
    const text = JSON.stringify(change);
    if (told.get(change.type) !== text) report(change);
    told.set(change.type, text);
  }

  function readHead(): void {
    reportChange({ type: "title", title: document.title.slice(0, 300) });
    const link = document.querySelector<HTMLLinkElement>('link[rel~="icon" i]');
    reportChange({ type: "icon", address: link?.href ?? `${location.origin}/favicon.ico` });
  }
  addEventListener("DOMContentLoaded", () => {
    if (!isTop) return;
    readHead();
    const changes = { subtree: true, childList: true, characterData: true, attributeFilter: ["href"] };
    if (document.head) new MutationObserver(readHead).observe(document.head, changes);
  });

  const TEXT_FIELD =
    "textarea, [contenteditable], input:not([type=checkbox], [type=radio], [type=button], [type=submit], [type=file])";
  addEventListener(
    "mouseover",
    (event) => {
      const [element] = event.composedPath();
      if (!(element instanceof Element)) return;
      const cursor = getComputedStyle(element).cursor.replace(/^.*,\s*/, "");
      report({ type: "cursor", cursor: cursor === "auto" && element.matches(TEXT_FIELD) ? "text" : cursor });
    },
    true,
  );

  // Each blink of a caret is a whole new picture, so one that is left alone stands still. The document isn't changed.
  let resting: Animation | undefined;
  let restTimer: ReturnType<typeof setTimeout> | undefined;
  function wakeCaret(): void {
    resting?.cancel();
    clearTimeout(restTimer);
    restTimer = setTimeout(() => {
      const field = document.activeElement;
      if (field?.shadowRoot || field?.matches(":read-write"))
        resting = field.animate({ caretAnimation: ["manual", "manual"] }, { fill: "forwards" });
    }, 10_000);
  }
  for (const type of ["keydown", "pointerdown", "focusin"]) addEventListener(type, wakeCaret, true);

  // The browser's own list would open where no picture shows it.
  let open: HTMLSelectElement | undefined;
  function openList(event: Event): void {
    const [select] = event.composedPath();
    if (!(select instanceof HTMLSelectElement) || select.multiple || select.size > 1) return;
    if (!event.isTrusted || event.defaultPrevented || select.disabled) return;
    event.preventDefault();
    select.focus();
    open = select;
    const options = [...select.options].map((option) => ({
      label: option.label,
      group: option.closest("optgroup")?.label,
      selected: option.selected,
      disabled: option.matches(":disabled, [hidden]"),
    }));
    const { x, y, width, height } = select.getBoundingClientRect();
    const place = {
      x: x / innerWidth,
      y: y / innerHeight,
      width: width / innerWidth,
      height: height / innerHeight,
    };
    report({ type: "select", options, place: isTop ? place : undefined });
  }
  addEventListener("mousedown", (event) => event.button === 0 && openList(event));
  addEventListener("keydown", (event) => {
    if ([" ", "Enter", "F4"].includes(event.key) || (event.altKey && event.key === "ArrowDown"))
      openList(event);
  });
  return (index) => open && choose(open, index);
}
