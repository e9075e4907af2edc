import { appStorage, LogLevel, logger } from "../../core";
import { connectRooms } from "../connect";
import { mountWindowRoot } from "../roots/mountWindowRoot";

declare global {
  interface Window {
    /** for code that can't import it, such as scripts of the user's tests */
    appStorage?: typeof appStorage;
  }
}

/** Everything a window needs before its first frame, and then that frame. */
export function startWindow(): void {
  logger.setLogLevel(LogLevel.WARN);
  connectRooms();
  window.appStorage = appStorage;
  if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", mountWindowRoot);
  else mountWindowRoot();
}
