import type { Transport } from "./transport";

/** What a desktop program hears from its menu and its window frame, and a page notices itself. */
export function raiseOwnEvents(transport: Pick<Transport, "emit">): void {
  window.addEventListener("focus", () => transport.emit("window-focused"));
  // Taken before any part of the window sees them, so that none of them reads "Ctrl+W" as "w".
  window.addEventListener("keydown", (event) => raiseMenuKey(event, transport), { capture: true });
  window.addEventListener("keydown", disarmBrowserKey, { capture: true });
}

const MENU_KEYS: Record<string, "new-tab" | "close-current-tab" | "reopen-closed-tab" | undefined> = {
  T: "new-tab",
  W: "close-current-tab",
  "Shift+T": "reopen-closed-tab",
};

/** They would reload the page, leave it, or open one of the browser's own. */
const BROWSER_KEYS = new Set(["R", "Shift+R", "O", "P", "U", "J", "H", "Shift+N", "Shift+W", "Shift+Q"]);
const isMac = () => navigator.userAgent.includes("Mac OS");

/** The key as it is named above; empty without the platform's modifier. */
function commandOf(event: KeyboardEvent): string {
  const isCommand = isMac() ? event.metaKey && !event.ctrlKey : event.ctrlKey && !event.metaKey;
  // There these are keys of the shell.
  const isForShell = !isMac() && event.target instanceof Element && event.target.closest(".xterm");
  return !isCommand || event.altKey || isForShell
    ? ""
    : `${event.shiftKey ? "Shift+" : ""}${event.key.toUpperCase()}`;
}

/** The window's own parts still hear these keys. */
function disarmBrowserKey(event: KeyboardEvent): void {
  const leaves = !isMac() && event.altKey && ["Home", "ArrowLeft", "ArrowRight"].includes(event.key);
  if (event.key === "F5" || leaves || BROWSER_KEYS.has(commandOf(event))) event.preventDefault();
}

/** Without its window's id, this page's address makes a new window. */
export function openNewWindow(): void {
  window.open(location.pathname, "_blank", `noopener,popup,width=${outerWidth},height=${outerHeight}`);
}

function raiseMenuKey(event: KeyboardEvent, transport: Pick<Transport, "emit">): void {
  const command = commandOf(event);
  const channel = MENU_KEYS[command];
  if (!channel && command !== "N") return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (event.repeat) return;
  if (channel) transport.emit(channel);
  else openNewWindow();
}
