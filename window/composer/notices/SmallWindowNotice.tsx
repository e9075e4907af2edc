import { smallWindowWarning } from "../../context";
import { useComposer } from "../chatInput/composerContext";
import { usePromptField } from "../chatInput/promptFields";
import { usePromptTokens } from "../tokens/promptTokens";
import styles from "./LocalEngineNotice.module.css";

/** Warns of a model that has no room for a message beside the agent's instructions, before one is sent. */
export function SmallWindowNotice() {
  const { chatId, models } = useComposer();
  const { template } = usePromptTokens().mainPromptTokenDetails;
  const hasTools = usePromptField(chatId, "workflowMode") === "agentic";
  const warning =
    models.effectivePreset && smallWindowWarning(models.effectivePreset, { fixed: template, hasTools });
  if (!warning) return null;
  return (
    <div role="status" className={styles.notice}>
      <span className={styles.text}>{warning}</span>
    </div>
  );
}
