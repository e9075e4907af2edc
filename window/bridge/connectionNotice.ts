import { closePage, reloadPage } from "./leavePage";
import { showNotice } from "./notice";
import type { ConnectionState } from "./socketTransport";

/** A connection that is back by then was never missed. */
const PATIENCE_MS = 1500;

const TEXTS: Record<Exclude<ConnectionState, "connected">, string> = {
  connecting: "Vantre doesn't answer. Trying to reach it again…",
  lost: "Vantre has stopped. Start it again to go on; your unsaved text is kept.",
  replaced: "Vantre was started again and goes on in its new window. You can close this one.",
  "taken-over": "This window was opened a second time and goes on there.",
  quit: "Vantre has quit. You can close this window.",
};

/** Tells the user when the window has lost its host, why, and what to do. */
export function createConnectionNotice(): (state: ConnectionState) => void {
  let remove = () => {};
  let timer: number | undefined;
  return (state) => {
    clearTimeout(timer);
    remove();
    remove = () => {};
    if (state === "connected") return;
    // The new start has a window of its own. An ordinary tab can't close itself, and says so.
    if (state === "replaced") closePage();
    const show = () => {
      remove = showNotice({
        text: TEXTS[state],
        action: state === "taken-over" ? { label: "Go on here", run: reloadPage } : undefined,
      });
    };
    if (state === "connecting") timer = window.setTimeout(show, PATIENCE_MS);
    else show();
  };
}
