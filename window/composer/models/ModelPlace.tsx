import type { ReactNode } from "react";
import { useProviders } from "../../core";
import { getCondensedDisplayName } from "../../models/catalogue";
import { useComposer } from "../chatInput/composerContext";
import { useChatModels } from "./chatModels";
import styles from "./ModelPlace.module.css";

/** Names the chat's model, until there is a picker. */
export function ModelPlace({ tokenCircle }: { tokenCircle: ReactNode }) {
  const { effectivePreset, isUnavailable } = useChatModels(useComposer().chatId);
  const providers = useProviders();
  return (
    <div className={styles.place} data-unavailable={isUnavailable || undefined}>
      {tokenCircle}
      <span className={styles.name}>{getCondensedDisplayName(effectivePreset, providers)}</span>
    </div>
  );
}
