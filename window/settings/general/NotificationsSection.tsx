/*
 * Renders one settings section with a single switch. Its state comes from one core hook and its
 * change handler from another, so the component keeps no copy of the value and a toggle has no
 * separate save step.
 */
import { useEnableTabNotificationSound, useSetEnableTabNotificationSound } from "../../core";
import { useTranslation } from "../../i18n";
import { SettingContainer, SettingTitle, SwitchSetting } from "../../kit";

export function NotificationsSection() {
  const { t } = useTranslation();
  return (
    <SettingContainer id="setting-notifications">
      <SettingTitle>{t("common:labels.notifications")}</SettingTitle>
      <SwitchSetting
        label={t("settings:notifications.enableTabSoundLabel")}
        description={t("settings:notifications.enableTabSoundDescription")}
        checked={useEnableTabNotificationSound()}
        onChange={useSetEnableTabNotificationSound()}
        testId="tab-notification-sound-toggle"
      />
    </SettingContainer>
  );
}
