/*
 * Lets the user pick the model that names code map parts, or leave that work to the helper model.
 * The options are built from the saved selection, the providers and the key states. A choice comes
 * back as one string, which is split into provider and model and stored. A saved model that is no
 * longer offered stays visible as a disabled option, with the reason below the select.
 */
import { normalizeModelSelection } from "../../../../contract";
import { localizeModelTier, validateOrFallback } from "../../../catalogue";
import {
  useApiKeyValidationStatus,
  useCodeMapSettings,
  useProviders,
  useSelectedMergeModelPreset,
  useSetCodeMapSettings,
} from "../../../core";
import { useTranslation } from "../../../i18n";
import { Select, SettingDescription, SettingLabel, SettingRow, SettingSection } from "../../../kit";
import { ModelGroups } from "../ModelGroups";
import styles from "./CodeMapSettings.module.css";
import { buildNamingModelOptions, selectionDisplayNames } from "./namingModels";

/** The select for the model that names the parts of a code map. */
export function NamingModelField() {
  const { t } = useTranslation();
  const providers = useProviders();
  const states = useApiKeyValidationStatus();
  const setSettings = useSetCodeMapSettings();
  const { groups, value, unavailable, unavailableReason } = buildNamingModelOptions(
    useCodeMapSettings().namingModel,
    providers,
    states,
  );
  // The selected merge preset or, without one, the fallback for merging. It only serves to name
  // the first option here and isn't stored with the choice.
  const helper = useSelectedMergeModelPreset() ?? validateOrFallback(null, providers, states, "merge").preset;
  const helperNames = helper && selectionDisplayNames(helper, providers);
  // Falsy while the saved choice is usable. Otherwise this text fills the disabled option and the
  // message, and switches on the warning style.
  const lost =
    unavailable &&
    t("settings:codeMap.namingModel.modelWithProvider", {
      model: localizeModelTier(unavailable.model),
      provider: unavailable.provider,
    });
  const choose = (chosen: string) => {
    // "p1::m1" gives a provider and a model. "helper" has no separator, so model_id is undefined
    // and the normalizer gets an incomplete selection.
    const [provider_id, model_id, ...more] = chosen.split("::");
    // More than two parts can't be split without doubt, so null is stored, which
    // buildNamingModelOptions shows as "helper".
    const namingModel = more.length > 0 ? null : normalizeModelSelection({ provider_id, model_id });
    setSettings({ namingModel });
  };

  return (
    <SettingSection id="setting-code-map-naming-model">
      <SettingRow>
        <SettingLabel>{t("settings:codeMap.namingModel.label")}</SettingLabel>
        <Select
          aria-label={t("settings:codeMap.namingModel.label")}
          className={lost ? styles.lost : undefined}
          value={value}
          onChange={(event) => choose(event.target.value)}
        >
          <option value="helper">
            {helperNames
              ? t("settings:codeMap.namingModel.useHelper", {
                  model: `${helperNames.provider} ${localizeModelTier(helperNames.model)}`,
                })
              : t("settings:codeMap.namingModel.useHelperUnnamed")}
          </option>
          {lost && (
            <option value="unavailable" disabled>
              ⚠ {lost}
            </option>
          )}
          <ModelGroups offered={groups} />
        </Select>
      </SettingRow>
      {lost ? (
        <SettingDescription role="status" className={styles.lost}>
          {t(
            unavailableReason === "too_costly"
              ? "settings:codeMap.namingModel.tooCostly"
              : "settings:codeMap.namingModel.unavailable",
            { model: lost },
          )}
        </SettingDescription>
      ) : (
        <SettingDescription>{t("settings:codeMap.namingModel.description")}</SettingDescription>
      )}
    </SettingSection>
  );
}
