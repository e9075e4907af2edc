import { useMinimizeToTray, useSetMinimizeToTray, useSetStartOnBoot, useStartOnBoot } from "../../core";
import { useTranslation } from "../../i18n";
import { SettingContainer, SettingTitle, SwitchSetting } from "../../kit";

export function AppBehaviorSection() {
  const { t } = useTranslation();
  return (
    <SettingContainer id="setting-app-behavior">
      <SettingTitle>{t("settings:general.backgroundMode.title")}</SettingTitle>
      <SwitchSetting
        label={t("settings:general.startup.label")}
        description={t("settings:general.startup.description")}
        checked={useStartOnBoot()}
        onChange={useSetStartOnBoot()}
        testId="start-on-boot-toggle"
      />
      <SwitchSetting
        label={t("settings:general.minimize.label")}
        description={t("settings:general.minimize.description")}
        checked={useMinimizeToTray()}
        onChange={useSetMinimizeToTray()}
        testId="minimize-to-tray-toggle"
      />
    </SettingContainer>
  );
}
