/*
 * Shows the chat's workflow mode as an icon, with its name unless the composer is condensed, and
 * cycles the mode on a click. The component keeps no mode of its own: it renders what
 * `usePromptField` reads.
 */
import { type PromptInput, usePromptInputStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { type Icon, KeyboardIcon, SparkleIcon } from "../../kit";
import { useComposer } from "../chatInput/composerContext";
import { usePromptField } from "../chatInput/promptFields";
import { ControlButton } from "./ControlButton";

/**
 * The `Record` type demands an icon for each mode, so the lookup below can't miss one.
 */
const ICONS: Record<PromptInput["workflowMode"], Icon> = { agentic: SparkleIcon, manual: KeyboardIcon };

export function WorkflowModeToggle() {
  const { t } = useTranslation();
  const { chatId, isCondensed } = useComposer();
  const workflowMode = usePromptField(chatId, "workflowMode");
  const ModeIcon = ICONS[workflowMode];
  const mode = t(`chat:input.workflowMode.${workflowMode}`);
  return (
    <ControlButton
      label={t("chat:input.workflowMode.ariaLabel", { mode })}
      tooltip={t("chat:input.workflowMode.cycleTooltip")}
      onClick={() => usePromptInputStore.getState().cycleWorkflowMode()}
    >
      <ModeIcon size={16} />
      {!isCondensed && mode}
    </ControlButton>
  );
}
