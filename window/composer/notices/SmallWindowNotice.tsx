import { smallWindowWarning } from "../../context";
import { useComposer } from "../chatInput/composerContext";
import { usePromptTokens } from "../tokens/promptTokens";
import styles from "./LocalEngineNotice.module.css";

/** Warns of a model that has no room for a message beside the agent's instructions, before one is sent. */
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
