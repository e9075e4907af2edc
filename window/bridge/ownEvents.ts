import { takeShortcut } from "../keyboard";
import type { Transport } from "./transport";

/** What a desktop program hears from its menu and its window frame, and a page notices itself. */
export function raiseOwnEvents(transport: Pick<Transport, "emit">): void {
  window.addEventListener("focus", () => transport.emit("window-focused"));
  takeShortcut("newTab", () => transport.emit("new-tab"));
  takeShortcut("closeTab", () => transport.emit("close-current-tab"));
  takeShortcut("reopenTab", () => transport.emit("reopen-closed-tab"));
  takeShortcut("newWindow", openNewWindow);
}

/** Without its window's id, this page's address makes a new window. */
export function openNewWindow(): void {
  window.open(location.pathname, "_blank", `noopener,popup,width=${outerWidth},height=${outerHeight}`);
}
