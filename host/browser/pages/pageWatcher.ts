import type { PageArea, WebViewEvent } from "../../../contract";
import type { Session } from "../../chromium/protocol";
import { ignoreFailure } from "./ignoreFailure";

/** What the script that Vantre runs inside a web page reports to the host. */
export type PageReport =
  | { type: "title"; title: string }
  | { type: "icon"; address: string }
  | { type: "filled-in" }
  | Extract<WebViewEvent, { type: "cursor" | "select" | "complaint" | "suggestions" | "print" }>;

const WORLD = "vantre";
const BINDING = "reportToVantre";

/**
 * Runs the function `watcher` (below) in every frame of a browser tab, isolated from the page's own scripts. `hear`
 * gets its reports, and can run a script where a report comes from.
 */
export function watchPage(
  session: Session,
  hear: (report: PageReport, run: (script: string) => void) => void,
): Promise<unknown> {
  session.on("Runtime.bindingCalled", ({ name, payload, executionContextId: contextId }) => {
    if (name !== BINDING) return;
    hear(JSON.parse(payload), (expression) =>
      ignoreFailure(session.send("Runtime.evaluate", { expression, contextId })),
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

/** Runs in the page: chooses an option as the user would. */
export function chooseOption(select: HTMLSelectElement, index: number): void {
  if (select.selectedIndex === index) return;
  select.selectedIndex = index;
  for (const type of ["input", "change"]) select.dispatchEvent(new Event(type, { bubbles: true }));
}

/**
 * Runs in the page and reports what changes there. The user sees the page only as a picture in Vantre's window. The
 * browser's own lists and messages are missing from this picture, so Vantre's window draws them.
 */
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
  // The listener is also needed in a page that has loaded: a pop-up loads its real page later in the same window.
  if (document.readyState !== "loading") followHead();
  addEventListener("DOMContentLoaded", followHead);
  function followHead(): void {
    if (!isTop) return;
    readHead();
    const changes = { subtree: true, childList: true, characterData: true, attributeFilter: ["href"] };
    if (document.head) new MutationObserver(readHead).observe(document.head, changes);
  }

  // Also reported when an agent or the page itself fills something in; the host knows whether the user has typed.
  addEventListener("input", () => report({ type: "filled-in" }), true);

  // The browser shows a PDF in a page of its own. The printer button there does nothing, since this browser has no screen
  // for its dialog. So Vantre's window opens the file in the user's own program, which can print it.
  if (location.protocol === "chrome-extension:")
    addEventListener(
      "click",
      (event) => {
        const isPrinter = event.composedPath().some((part) => part instanceof Element && part.id === "print");
        if (event.isTrusted && isPrinter) report({ type: "print" });
      },
      true,
    );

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

  // The caret stops blinking after ten idle seconds, since each blink sends a new picture to Vantre's window.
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

  function placeOf(element: Element): PageArea | undefined {
    const { x, y, width, height } = element.getBoundingClientRect();
    return isTop
      ? { x: x / innerWidth, y: y / innerHeight, width: width / innerWidth, height: height / innerHeight }
      : undefined;
  }

  // Tells Vantre's window why a form's field is invalid. `invalid` events only count right after a click, since the
  // page's scripts can also cause them at other times.
  let sentAt = Number.NEGATIVE_INFINITY;
  let complains = false;
  const noteSending = (event: Event) => {
    if (event.isTrusted) sentAt = performance.now();
  };
  addEventListener("click", noteSending, true);
  addEventListener("invalid", tellComplaint, true);
  function tellComplaint(event: Event): void {
    const [field] = event.composedPath();
    setTimeout(() => {
      const isMeant = performance.now() - sentAt < 1000 && !event.defaultPrevented;
      if (!isMeant || !(field instanceof HTMLElement) || !field.matches(":focus")) return;
      const { validationMessage, labels, name } = field as HTMLInputElement;
      const message = validationMessage?.slice(0, 500);
      if (!message) return;
      hideBubble(field);
      complains = true;
      const label = labels?.[0]?.textContent?.trim().slice(0, 100) || name;
      report({ type: "complaint", message, field: label, place: placeOf(field) });
    });
  }
  /** Hides the browser's own message, which would stay in the picture until the field loses the focus. */
  function hideBubble(field: HTMLElement): void {
    const types = ["blur", "focusout", "focus", "focusin"];
    const stop = (event: Event) => event.stopImmediatePropagation();
    for (const type of types) addEventListener(type, stop, true);
    field.blur();
    field.focus({ preventScroll: true });
    for (const type of types) removeEventListener(type, stop, true);
  }
  function endComplaint(): void {
    if (complains) report({ type: "complaint", message: null });
    complains = false;
  }
  for (const type of ["input", "focusout", "mousedown"]) addEventListener(type, endComplaint, true);

  // Shows the suggestions that a text field has in its `datalist`. Vantre's window only draws the list. This script
  // handles the keys that choose from it.
  let suggested: HTMLOptionElement[] = [];
  let suggestedFor: HTMLInputElement | undefined;
  let active = -1;
  const withSuggestions = (event: Event): HTMLInputElement | undefined => {
    const [field] = event.composedPath();
    return field instanceof HTMLInputElement && field.list && !field.readOnly && !field.disabled
      ? field
      : undefined;
  };
  function tellSuggestions(): void {
    const options = suggested.map(({ value, label }) => ({ value, label: label === value ? "" : label }));
    report({ type: "suggestions", options, active, place: suggestedFor && placeOf(suggestedFor) });
  }
  function endSuggestions(): void {
    if (suggested.length === 0) return;
    suggested = [];
    tellSuggestions();
  }
  function suggest(field: HTMLInputElement): void {
    const typed = field.value.toLowerCase();
    const matches = [...(field.list?.options ?? [])].filter(
      ({ value, label, disabled }) =>
        value && !disabled && value !== field.value && `${value}\n${label}`.toLowerCase().includes(typed),
    );
    if (matches.length === 0) return endSuggestions();
    suggested = matches.slice(0, 500);
    suggestedFor = field;
    active = -1;
    tellSuggestions();
  }
  function takeSuggestion(index: number): void {
    const value = suggested[index]?.value;
    if (value === undefined || !suggestedFor) return;
    endSuggestions();
    suggestedFor.value = value;
    for (const type of ["input", "change"]) suggestedFor.dispatchEvent(new Event(type, { bubbles: true }));
  }
  addEventListener(
    "input",
    (event) => {
      const field = event.isTrusted ? withSuggestions(event) : undefined;
      if (field) suggest(field);
    },
    true,
  );
  addEventListener("click", (event) => {
    const field = event.isTrusted ? withSuggestions(event) : undefined;
    if (field) suggest(field);
  });
  addEventListener("focusout", endSuggestions, true);
  addEventListener("scroll", endSuggestions, true);
  addEventListener(
    "keydown",
    (event) => {
      const { key, isTrusted } = event;
      const field = isTrusted ? withSuggestions(event) : undefined;
      if (!field) return;
      const count = suggested.length;
      if (key === "ArrowDown" && count === 0) suggest(field);
      else if (count === 0) return;
      else if (key === "ArrowDown" || key === "ArrowUp") {
        active = key === "ArrowDown" ? (active + 1) % count : (active <= 0 ? count : active) - 1;
        tellSuggestions();
      } else if (key === "Enter" && active >= 0) takeSuggestion(active);
      else if (key === "Escape") endSuggestions();
      else return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );

  // Vantre's window draws the list of a `select`, since the browser's own is missing from the page's picture.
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
    report({ type: "select", options, place: placeOf(select) });
  }
  addEventListener("mousedown", (event) => event.button === 0 && openList(event));
  addEventListener("keydown", (event) => {
    if ([" ", "Enter", "F4"].includes(event.key) || (event.altKey && event.key === "ArrowDown"))
      openList(event);
  });
  // The host calls this function when the user has clicked an entry of the list that Vantre's window shows.
  return (index) => {
    if (suggested.length > 0) takeSuggestion(index);
    else if (open) choose(open, index);
  };
}
