/*
 * Edits a custom provider's address directly in the global store and schedules a check after each
 * change, as KeyField does for the key.
 */
import { useId } from "react";
import type { ModelProvider } from "../../../../contract";
import { useGlobalStore } from "../../../core";
import { useTranslation } from "../../../i18n";
import { SettingInput } from "../../../kit";
import { debouncedValidateApiKey } from "../../keys/typedKeys";
import styles from "./ProviderCard.module.css";

interface UrlFieldProps {
  provider: ModelProvider;
  autoFocus: boolean;
}

/** The field for a custom provider's address, with or without "/v1". */
export function UrlField({ provider, autoFocus }: UrlFieldProps) {
  const { t } = useTranslation();
  // Several cards can be on the page at once, so a fixed id would tie labels to the wrong field.
  const id = useId();
  return (
    <div className={styles.line}>
      <label htmlFor={id} className={styles.label}>
        {t("settings:mcp.dialog.urlLabel")}
      </label>
      <SettingInput
        id={id}
        type="url"
        spellCheck={false}
        autoFocus={autoFocus}
        className={styles.field}
        placeholder={t("settings:models.provider.placeholder.urlExample")}
        value={provider.apiEndpoint}
        onChange={(apiEndpoint) => {
          // Stored as typed, spaces included, which is why modelsButtonState and
          // providerKeyIndicator trim it before testing for blank. It must be stored before the
          // check is scheduled, since that gets just the id.
          useGlobalStore.getState().updateProviderFields(provider.id, { apiEndpoint });
          debouncedValidateApiKey(provider.id);
        }}
      />
    </div>
  );
}
