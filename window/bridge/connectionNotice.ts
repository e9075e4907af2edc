import { isHostThere } from "./hostProof";
import { closePage, reloadPage } from "./leavePage";
import { showNotice } from "./notice";
import type { ConnectionState } from "./socketTransport";

/** The notice only appears if the connection is still broken after this time. */
const PATIENCE_MS = 1500;
/** Closing the last window ends the browser. So this page waits until the new host's window has opened. */
const NEW_WINDOW_OPENS_MS = 15_000;

type NoticeText = Exclude<ConnectionState, "connected"> | "goOnHere";

let textOf: (name: NoticeText) => string = (name) => name;

/** The bridge can't import the texts, so the window's entry passes them in before the connection starts. */
export function setConnectionTexts(read: typeof textOf): void {
  textOf = read;
}

/** Tells the user that the connection to the host is lost, and why. */
export function createConnectionNotice(): (state: ConnectionState) => void {
  let remove = () => {};
  let timer: number | undefined;
  const tell = (state: ConnectionState) => {
    clearTimeout(timer);
    remove();
    remove = () => {};
    // Blocks the page, since anything that the user typed here now would be lost.
    const root = document.getElementById("root");
    if (root) root.inert = state === "replaced" || state === "taken-over";
    if (state === "connected") return;
    // The new host opens its own window. A page in an ordinary tab can't close itself and shows a notice.
    if (state === "replaced") closePage(NEW_WINDOW_OPENS_MS);
    const show = () => {
      remove = showNotice({
        text: textOf(state),
        actions: state === "taken-over" ? [{ label: textOf("goOnHere"), run: goOnHere }] : [],
      });
    };
    if (state === "connecting") timer = window.setTimeout(show, PATIENCE_MS);
    else show();
  };
  const goOnHere = async () => ((await isHostThere()) ? reloadPage() : tell("lost"));
  return tell;
}
