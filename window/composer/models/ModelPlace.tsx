/*
 * Binds the model picker to the chat of the surrounding composer. The composer's context supplies
 * the effective preset, which is shown as selected, and the intended one, which supplies the name
 * for an unavailable model. A pick goes to selectMainModel together with the chat's id.
 */
import type { ReactNode } from "react";
import { getDisplayName } from "../../catalogue";
import { usePromptInputStore } from "../../chat";
import { useProviders } from "../../core";
import { ModelSelector, selectMainModel } from "../../models";
import { useComposer } from "../chatInput/composerContext";
import styles from "./ModelPlace.module.css";

export function ModelPlace({ tokenCircle }: { tokenCircle: ReactNode }) {
  const { chatId, isCondensed, models } = useComposer();
  const { effectivePreset, intendedPreset, isUnavailable, unavailabilityReason } = models;
  // Lets the picker take its shortcut only while the prompt store's active session is this chat.
  const isActiveChat = usePromptInputStore(({ _activeSessionId }) => _activeSessionId === chatId);
  const providers = useProviders();
  // Stays undefined without an intended preset or a matching provider; isUnknown is then falsy,
  // and the reason is passed on unchanged.
  const chosenProvider = providers.find(({ id }) => id === intendedPreset?.provider_id);
  // A local server that isn't running lists no models, so the chosen one may still exist.
  const isUnknown =
    unavailabilityReason === "model_not_found" && chosenProvider?.isLocal && !chosenProvider.models.length;
  return (
    <div className={styles.place} data-unavailable={isUnavailable || undefined}>
      <ModelSelector
        selectedModelPreset={effectivePreset}
        setSelectedModelPreset={(preset) => selectMainModel(preset, chatId)}
        condensed={isCondensed}
        isUnavailable={isUnavailable}
        unavailableModelName={intendedPreset && getDisplayName(intendedPreset, providers)}
        unavailabilityReason={isUnknown ? null : unavailabilityReason}
        tokenCircle={tokenCircle}
        takesShortcut={isActiveChat}
      />
    </div>
  );
}
