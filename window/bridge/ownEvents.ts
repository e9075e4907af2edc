import type { Transport } from "./transport";

/** What a desktop program hears from its menu and its window frame, and a page notices itself. */
export function raiseOwnEvents(transport: Pick<Transport, "emit">): void {
  window.addEventListener("focus", () => transport.emit("window-focused"));
  // Taken before any part of the window sees them, so that none of them reads "Ctrl+W" as "w".
  window.addEventListener("keydown", (event) => raiseMenuKey(event, transport), { capture: true });
}

const MENU_KEYS: Record<string, "new-tab" | "close-current-tab" | "reopen-closed-tab" | undefined> = {
  T: "new-tab",
  W: "close-current-tab",
  "Shift+T": "reopen-closed-tab",
};

function raiseMenuKey(event: KeyboardEvent, transport: Pick<Transport, "emit">): void {
  const isMac = navigator.userAgent.includes("Mac OS");
  const isCommand = isMac ? event.metaKey && !event.ctrlKey : event.ctrlKey && !event.metaKey;
  if (!isCommand || event.altKey) return;
  // There these are keys of the shell.
  if (!isMac && event.target instanceof Element && event.target.closest(".xterm")) return;
  const channel = MENU_KEYS[`${event.shiftKey ? "Shift+" : ""}${event.key.toUpperCase()}`];
  if (!channel) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (!event.repeat) transport.emit(channel);
}
