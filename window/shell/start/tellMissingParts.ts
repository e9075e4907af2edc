import { showNotice } from "../../bridge";
import { LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";

let remove = () => {};

/**
 * The build reports here whatever is loaded later and can't be. One note tells of all: after an update of the
 * program in place, most parts are missing.
 */
export function tellMissingParts(): void {
  window.addEventListener("vite:preloadError", ({ payload }) => {
    logger.error(LogCategory.RENDERER, "A part of the window couldn't be loaded: {}", String(payload));
    const text = i18n.t("common:connection.partMissing");
    // The browser names the window's address, which is secret, and a chat keeps why its turn failed.
    payload.message = text;
    remove();
    remove = showNotice({
      text,
      action: {
        label: i18n.t("common:assertion.reload"),
        run: () => void window.hostAPI.restartApp().catch(() => {}),
      },
    });
  });
}
