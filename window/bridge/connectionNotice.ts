import { isHostThere } from "./hostProof";
import { closePage, reloadPage } from "./leavePage";
import { showNotice } from "./notice";
import type { ConnectionState } from "./socketTransport";

/** A connection that is back by then was never missed. */
const PATIENCE_MS = 1500;
/** The browser ends with its last window. If it did so while the new start's window is on its way, none would open. */
const NEW_WINDOW_OPENS_MS = 15_000;

type NoticeText = Exclude<ConnectionState, "connected"> | "goOnHere";

let textOf: (name: NoticeText) => string = (name) => name;

/** The texts lie above the bridge, so the window's entry hands them down before the socket can say anything. */
export function setConnectionTexts(read: typeof textOf): void {
  textOf = read;
}

/** Tells the user when the window has lost its host, why, and what to do. */
export function createConnectionNotice(): (state: ConnectionState) => void {
  let remove = () => {};
  let timer: number | undefined;
  const tell = (state: ConnectionState) => {
    clearTimeout(timer);
    remove();
    remove = () => {};
    // What is written here now would reach nobody.
    const root = document.getElementById("root");
    if (root) root.inert = state === "replaced" || state === "taken-over";
    if (state === "connected") return;
    // The new start has a window of its own. An ordinary tab can't close itself, and says so.
    if (state === "replaced") closePage(NEW_WINDOW_OPENS_MS);
    const show = () => {
      remove = showNotice({
        text: textOf(state),
        action: state === "taken-over" ? { label: textOf("goOnHere"), run: goOnHere } : undefined,
      });
    };
    if (state === "connecting") timer = window.setTimeout(show, PATIENCE_MS);
    else show();
  };
  const goOnHere = async () => ((await isHostThere()) ? reloadPage() : tell("lost"));
  return tell;
}
