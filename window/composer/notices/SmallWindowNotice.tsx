import { smallWindowWarning } from "../../context";
import { useComposer } from "../chatInput/composerContext";
import { usePromptTokens } from "../tokens/promptTokens";
import styles from "./LocalEngineNotice.module.css";

/** Warns if the model's context window is too small for the agent's instructions and a message. */
export function SmallWindowNotice() {
  const { effectivePreset } = useComposer().models;
  const { instructions } = usePromptTokens();
  const warning = effectivePreset && smallWindowWarning(effectivePreset, instructions);
  if (!warning) return null;
  return (
    <div role="status" className={styles.notice}>
      <span className={styles.text}>{warning}</span>
    </div>
  );
}
