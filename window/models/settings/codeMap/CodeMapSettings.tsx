/*
 * Shows the code map settings: the naming model, the daily limit and the switch for automatic
 * building. The first two take no props from here, while the switch is bound to the stored
 * settings directly.
 */
import { useCodeMapSettings, useSetCodeMapSettings } from "../../../core";
import { useTranslation } from "../../../i18n";
import { SettingContainer, SettingSection, SettingTitle, SwitchSetting } from "../../../kit";
import { DailyLimitField } from "./DailyLimitField";
import { NamingModelField } from "./NamingModelField";

export function CodeMapSettings() {
  const { t } = useTranslation();
  const { autoBuild } = useCodeMapSettings();
  // The switch passes just the field it changes, not the whole settings object.
  const setSettings = useSetCodeMapSettings();
  return (
    <SettingContainer id="setting-code-map">
      <SettingTitle>{t("settings:tabs.codeMap")}</SettingTitle>
      <NamingModelField />
      <DailyLimitField />
      <SettingSection id="setting-code-map-auto-build">
        <SwitchSetting
          label={t("settings:codeMap.autoBuild.label")}
          description={t("settings:codeMap.autoBuild.description")}
          checked={autoBuild}
          onChange={(on) => setSettings({ autoBuild: on })}
        />
      </SettingSection>
    </SettingContainer>
  );
}
