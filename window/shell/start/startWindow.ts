/*
 * Starts a window in a fixed order: logging and global access first, then the notice for missing
 * parts, the connections and the start steps for this kind of page, and the interface last. Call
 * it once per page, since it registers listeners.
 */
import { appStorage, LogLevel, logger } from "../../core";
import { subscribeRemoteSessionMirror } from "../../engine";
import { connectRooms } from "../connect";
import { mountWindowRoot } from "../roots/mountWindowRoot";
import { followHostTurns } from "./generatingFlags";
import { initStores, windowRole } from "./initStores";
import { tellMissingParts } from "./tellMissingParts";

declare global {
  interface Window {
    /** for code that can't import it, such as the user's own scripts */
    appStorage?: typeof appStorage;
  }
}

export function startWindow(): void {
  logger.setLogLevel(LogLevel.WARN);
  window.appStorage = appStorage;
  // Comes before the steps below, so that a part that fails to load during them is already
  // reported.
  tellMissingParts();
  connectRooms();
  // A dictation window skips both the mirror of remote sessions and the tracking of the host's
  // turns.
  if (windowRole() !== "dictation") {
    subscribeRemoteSessionMirror();
    followHostTurns();
  }
  initStores(windowRole());
  // After loading, the event may already have fired, and waiting for it could leave the window
  // empty.
  if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", mountWindowRoot);
  else mountWindowRoot();
}
