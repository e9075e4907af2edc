import { showNotice } from "../../bridge";
import { LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";

let remove = () => {};

/**
 * Shows a notice when code that is loaded on demand is missing. That happens after the program was updated while
 * running; usually many parts are missing then, so there is only one notice.
 */
export function tellMissingParts(): void {
  window.addEventListener("vite:preloadError", ({ payload }) => {
    logger.error(LogCategory.RENDERER, "A part of the window couldn't be loaded: {}", String(payload));
    const text = i18n.t("common:connection.partMissing");
    // Replaces the browser's message, which contains the window's secret address and would be stored in the chat as the
    // reason for a failed turn.
    payload.message = text;
    remove();
    remove = showNotice({
      text,
      actions: [
        {
          label: i18n.t("common:assertion.reload"),
          run: () => void window.hostAPI.restartApp().catch(() => {}),
        },
      ],
    });
  });
}
