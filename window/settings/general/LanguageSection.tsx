/*
 * Lets the user pick the interface language from the supported ones, each listed under its native
 * name. The choice goes through normalizeUiLanguage into the global store, from which the select
 * takes its value again.
 */
import { normalizeUiLanguage, SUPPORTED_UI_LANGUAGES, UI_LANGUAGE_NATIVE_NAMES } from "../../../contract";
import { useGlobalStore } from "../../core";
import { useTranslation } from "../../i18n";
import { Select, SettingContainer, SettingLabel, SettingRow, SettingTitle } from "../../kit";

export function LanguageSection() {
  const { t } = useTranslation();
  const language = useGlobalStore((state) => state.language);
  // Serves as the title and as the select's accessible name, because the text beside the select is
  // the description.
  const label = t("settings:general.language.label");
  return (
    <SettingContainer id="setting-language">
      <SettingTitle>{label}</SettingTitle>
      <SettingRow>
        <SettingLabel>{t("settings:general.language.description")}</SettingLabel>
        <Select
          aria-label={label}
          value={language}
          onChange={({ target }) => useGlobalStore.getState().setLanguage(normalizeUiLanguage(target.value))}
        >
          {SUPPORTED_UI_LANGUAGES.map((code) => (
            <option key={code} value={code} lang={code}>
              {UI_LANGUAGE_NATIVE_NAMES[code]}
            </option>
          ))}
        </Select>
      </SettingRow>
    </SettingContainer>
  );
}
