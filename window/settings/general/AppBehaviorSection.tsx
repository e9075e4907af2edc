/*
 * Shows the switches for starting on boot and for minimizing to the tray. The first also reports a
 * refusal: if the setting is still off after a request to turn it on, an error text appears below
 * it.
 */
import { useState } from "react";
import { useMinimizeToTray, useSetMinimizeToTray, useSetStartOnBoot, useStartOnBoot } from "../../core";
import { useTranslation } from "../../i18n";
import { ErrorText, SettingContainer, SettingTitle, SwitchSetting } from "../../kit";

export function AppBehaviorSection() {
  const { t } = useTranslation();
  const startsOnBoot = useStartOnBoot();
  const setStartOnBoot = useSetStartOnBoot();
  const [wasAsked, setAsked] = useState(false);
  return (
    <SettingContainer id="setting-app-behavior">
      <SettingTitle>{t("settings:general.backgroundMode.title")}</SettingTitle>
      <SwitchSetting
        label={t("settings:general.startup.label")}
        description={t("settings:general.startup.description")}
        checked={startsOnBoot}
        onChange={async (on) => {
          // Hides an earlier error while the new request runs.
          setAsked(false);
          await setStartOnBoot(on);
          // Waits for the request, as startsOnBoot is still false until then and the error would
          // flash up. Switching off passes false, so no error follows.
          setAsked(on);
        }}
        testId="start-on-boot-toggle"
      />
      {wasAsked && !startsOnBoot && <ErrorText>{t("settings:general.startup.noDesktop")}</ErrorText>}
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
