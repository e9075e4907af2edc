import { takeShortcut } from "../keyboard";
import type { Transport } from "./transport";

/** Raises events that a desktop program gets from its menu and window frame. */
export function raiseOwnEvents(transport: Pick<Transport, "emit">): void {
  window.addEventListener("focus", () => transport.emit("window-focused"));
  takeShortcut("newTab", () => transport.emit("new-tab"));
  takeShortcut("closeTab", () => transport.emit("close-current-tab"));
  takeShortcut("reopenTab", () => transport.emit("reopen-closed-tab"));
  takeShortcut("newWindow", openNewWindow);
}

/** Without a window id, the page's address opens a new window. */
export function openNewWindow(): void {
  window.open(location.pathname, "_blank", `noopener,popup,width=${outerWidth},height=${outerHeight}`);
}
