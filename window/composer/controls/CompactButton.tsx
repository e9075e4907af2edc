/*
 * Draws the button that summarizes the chat. `useCompactState` gives a single state, which picks
 * the tooltip, the spinner and whether a click gets through to `compactChatHistory`; only
 * "possible" lets it.
 */
import { useTranslation } from "../../i18n";
import { FoldIcon, Spinner } from "../../kit";
import { useComposer } from "../chatInput/composerContext";
import { compactChatHistory } from "../compact/compactChatHistory";
import { type CompactState, useCompactState } from "../compact/useCompactState";
import { ControlButton } from "./ControlButton";

/**
 * `satisfies` makes a `CompactState` without a tooltip a type error, while `as const` keeps the
 * exact keys for `t`.
 */
const TOOLTIPS = {
  summarizing: "chat:input.summarize.summarizing",
  noModel: "chat:input.summarize.noMergeModel",
  generating: "chat:input.summarize.generating",
  nothingNew: "chat:input.summarize.nothingNew",
  tooShort: "chat:input.summarize.notEnoughMessages",
  possible: "chat:input.summarize.compactTooltip",
} as const satisfies Record<CompactState, string>;

export function CompactButton() {
  const { t } = useTranslation();
  const { chatId, isCondensed } = useComposer();
  const state = useCompactState(chatId);
  return (
    <ControlButton
      label={t("chat:input.summarize.compactTooltip")}
      tooltip={t(TOOLTIPS[state])}
      isDisabled={state !== "possible"}
      aria-busy={state === "summarizing"}
      onClick={() => void compactChatHistory(chatId)}
    >
      {state === "summarizing" ? <Spinner size={20} /> : <FoldIcon size={16} />}
      {!isCondensed && t("chat:input.summarize.compact")}
    </ControlButton>
  );
}
