import {
  getUsableInputWindow,
  type TokenBudget,
  WINDOW_TOO_SMALL,
  type WindowNeeds,
} from "../../../../contract";
import { formatNumber, i18n } from "../../../i18n";

/** If instructions and tools take more than this share of the context window, a shorter message doesn't help. */
const ALMOST_ALL = 0.85;

/** Explains how large a context window the request needs, and why. */
export function windowNotice(errorText: string): string | undefined {
  if (!errorText.startsWith(WINDOW_TOO_SMALL)) return undefined;
  const needs: WindowNeeds = JSON.parse(errorText.slice(WINDOW_TOO_SMALL.length));
  const isFixed = isAlmostAll(needs);
  const key = !isFixed
    ? "windowTooSmallForMessage"
    : needs.hasTools
      ? "windowTooSmallForAgent"
      : "windowTooSmallForProject";
  return describe(key, needs);
}

/** Warns beforehand that the context window is too small. `fixed` is the size of instructions and tools. */
export function smallWindowWarning(
  model: TokenBudget,
  { fixed, hasTools }: Pick<WindowNeeds, "fixed" | "hasTools">,
): string | undefined {
  const { max_tokens: window = 0 } = model;
  const usable = getUsableInputWindow(model) || getUsableInputWindow({ max_tokens: window });
  const needed = fixed + window - usable;
  if (!usable || !isAlmostAll({ fixed: needed, window })) return undefined;
  return describe(hasTools ? "windowTooSmallForAgent" : "windowTooSmallForProject", { needed, window });
}

const isAlmostAll = ({ fixed, window }: Pick<WindowNeeds, "fixed" | "window">): boolean =>
  fixed > window * ALMOST_ALL;

function describe(
  key: "windowTooSmallForAgent" | "windowTooSmallForProject" | "windowTooSmallForMessage",
  { needed: least, window, isGuessed }: Pick<WindowNeeds, "needed" | "window" | "isGuessed">,
): string {
  const needed = formatNumber(Math.ceil(Math.max(least, window + 1) / 1000) * 1000);
  return i18n.t(`chat:errors.notice.${key}`, {
    window: isGuessed ? `< ${needed}` : formatNumber(window),
    needed,
  });
}
