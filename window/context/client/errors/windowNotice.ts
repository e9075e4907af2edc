import { WINDOW_TOO_SMALL, type WindowNeeds } from "../../../../contract";
import { formatNumber, i18n } from "../../../i18n";

/** When so much of the window is taken before anyone says a word, no shorter message helps. */
const ALMOST_ALL = 0.85;

/** Says what a window that is too small would have to hold, and why. */
export function windowNotice(errorText: string): string | undefined {
  if (!errorText.startsWith(WINDOW_TOO_SMALL)) return undefined;
  const needs: WindowNeeds = JSON.parse(errorText.slice(WINDOW_TOO_SMALL.length));
  if (needs.isGuessed) return i18n.t("chat:errors.contextWindowIrreducible");
  const isFixed = needs.fixed > needs.window * ALMOST_ALL;
  const key = !isFixed
    ? "windowTooSmallForMessage"
    : needs.hasTools
      ? "windowTooSmallForAgent"
      : "windowTooSmallForProject";
  const needed = Math.ceil(Math.max(needs.needed, needs.window + 1) / 1000) * 1000;
  return i18n.t(`chat:errors.notice.${key}`, {
    window: formatNumber(needs.window),
    needed: formatNumber(needed),
  });
}
