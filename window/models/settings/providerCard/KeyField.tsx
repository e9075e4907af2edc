/*
 * Edits a provider's key straight in the global store and shows the outcome of the check beside
 * and below the field. A change is cleaned, stored and then checked after a delay, while the
 * refresh button checks at once. The result comes back through the state prop, which
 * providerKeyIndicator turns into an icon, a tooltip and a line of text.
 */
import type { ModelProvider } from "../../../../contract";
import { type ApiKeyValidationState, hasCustomEndpoint } from "../../../catalogue";
import { useGlobalStore } from "../../../core";
import { useTranslation } from "../../../i18n";
import { cleanKey, IconButton, RefreshIcon, SettingInput } from "../../../kit";
import { debouncedValidateApiKey, validateApiKey } from "../../keys/typedKeys";
import { KeyMark } from "./KeyMark";
import { KeyNotKept } from "./KeyNotKept";
import styles from "./ProviderCard.module.css";
import { providerKeyIndicator } from "./providerKeyIndicator";

interface KeyFieldProps {
  provider: ModelProvider;
  state: ApiKeyValidationState;
}

/** The field for the provider's key. Shortly after a change, it shows whether the key works. */
export function KeyField({ provider, state }: KeyFieldProps) {
  const { t } = useTranslation();
  // The key is passed as the typed text because the field keeps no draft of its own: each change
  // is already in the store.
  const { kind, tooltip, message } = providerKeyIndicator(provider, state, provider.apiKey);
  // A provider with a custom endpoint can be checked without a key. Others need a key that isn't
  // just spaces.
  const canCheck = provider.apiKey.trim() !== "" || hasCustomEndpoint(provider);
  return (
    <>
      <div className={styles.line}>
        <SettingInput
          type="password"
          autoComplete="off"
          spellCheck={false}
          aria-label={`${provider.name} ${t("settings:models.provider.placeholder.apiKey")}`}
          placeholder={t("settings:models.provider.placeholder.apiKey")}
          aria-invalid={kind === "invalid"}
          className={styles.field}
          value={provider.apiKey}
          onChange={(text) => {
            // The key has to be stored before the check is scheduled, because the check is given
            // nothing but the provider's id.
            useGlobalStore.getState().updateProviderApiKey(provider.id, cleanKey(text));
            // Debounced, so that a run of keystrokes doesn't start a check for each one.
            debouncedValidateApiKey(provider.id);
          }}
        />
        {kind !== "none" && tooltip && <KeyMark kind={kind} tooltip={t(tooltip)} />}
        <IconButton
          icon={RefreshIcon}
          iconSize={14}
          label={t("settings:models.provider.tooltip.retryValidation")}
          disabled={state.status === "loading" || !canCheck}
          onClick={() => void validateApiKey(provider.id)}
        />
      </div>
      {provider.apiKey.trim() && <KeyNotKept />}
      {message && (
        <p
          role={message.tone === "error" ? "alert" : undefined}
          title={state.detail}
          className={styles[message.tone]}
        >
          {message.text ?? (message.key && t(message.key))}
        </p>
      )}
    </>
  );
}
