import type { HostNotice } from "../../contract";
import { createChannels } from "./channels";
import { isHostConnected, setConnection } from "./connected";
import { createConnectionNotice } from "./connectionNotice";
import { setContentServer } from "./contentAddress";
import { type Bridge, createBridge, createLocalLlmAPI, type LocalLlmAPI } from "./createBridge";
import { guardLoads } from "./guardLoads";
import { withHistoryCopies } from "./historyCopies";
import { closePage, watchPageLeave } from "./leavePage";
import { createHostNotices } from "./notice";
import { readStart } from "./readStart";
import { openSocketTransport } from "./socketTransport";
import { withTreesInSteps } from "./treesInSteps";

declare global {
  interface Window extends Bridge {
    /** missing in a page without a host */
    localLlmAPI?: LocalLlmAPI;
  }
}

/** Creates the bridge. All other code uses it, so the window's entry has to import this file first. */
const start = readStart();
if (start) {
  watchPageLeave();
  setContentServer(start.contentServer);
  const showConnection = createConnectionNotice();
  guardLoads(() => !isHostConnected());
  const transport = openSocketTransport(start, (state) => {
    setConnection(state);
    showConnection(state);
    if (state === "quit") closePage();
    // Removes the question whether to quit, since no host is left to handle the answer.
    if (state !== "connected" && state !== "connecting") transport.emit("app-close-answered");
  });
  const tell = createHostNotices();
  transport.on("host:notice", (_event, notice: HostNotice) => tell(notice));
  const facts = {
    isDictationWindow: start.role === "dictation",
    isExecutorWindow: start.role === "routine-executor",
  };
  Object.assign(window, createBridge(withTreesInSteps(withHistoryCopies(transport)), facts));
  window.localLlmAPI = createLocalLlmAPI(createChannels(transport));
}
