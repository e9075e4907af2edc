/*
 * Shows one switch for beta updates, bound directly to its stored setting. Its description joins
 * two translations with a space, so the note about turning it off can be read before the switch is
 * ever turned on.
 */
import { useBetaUpdatesEnabled, useSetBetaUpdatesEnabled } from "../../core";
import { useTranslation } from "../../i18n";
import { SettingContainer, SettingTitle, SwitchSetting } from "../../kit";

export function BetaUpdatesSection() {
  const { t } = useTranslation();
  return (
    <SettingContainer id="setting-beta-updates">
      <SettingTitle>{t("settings:betaUpdates.title")}</SettingTitle>
      <SwitchSetting
        label={t("settings:betaUpdates.enableLabel")}
        description={`${t("settings:betaUpdates.description")} ${t("settings:betaUpdates.turnOffNote")}`}
        checked={useBetaUpdatesEnabled()}
        onChange={useSetBetaUpdatesEnabled()}
        testId="beta-updates-toggle"
      />
    </SettingContainer>
  );
}
