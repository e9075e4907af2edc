import { type Bridge, createBridge, type LocalLlmAPI } from "./createBridge";
import { openSocketTransport, type StartRecord } from "./socketTransport";

declare global {
  interface Window extends Bridge {
    /** absent while the host has no local model engine */
    localLlmAPI?: LocalLlmAPI;
  }
}

/** Where the host serves files and media; an origin of its own, so that a page among them can't use the bridge. */
export let contentOrigin = "";

/** Sets the bridge up before any other code of the window runs: the window's entry imports this file first. */
const start = JSON.parse(document.getElementById("start")?.textContent ?? "null") as StartRecord | null;
if (start) {
  contentOrigin = start.contentOrigin;
  const transport = openSocketTransport(start, (state) =>
    window.dispatchEvent(new CustomEvent("vantre:connection", { detail: state })),
  );
  const facts = {
    isDictationWindow: start.role === "dictation",
    isExecutorWindow: start.role === "routine-executor",
  };
  Object.assign(window, createBridge(transport, facts));
}
