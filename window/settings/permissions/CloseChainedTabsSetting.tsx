import { useTranslation } from "../../i18n";
import { SettingContainer, SwitchSetting } from "../../kit";
import { useCloseTabConfirmStore } from "../../workspace";

/** Revokes the "Always allow" that lets agents close tabs without asking. */
export function CloseChainedTabsSetting() {
  const { t } = useTranslation();
  const { alwaysClose, setAlwaysClose } = useCloseTabConfirmStore();
  return (
    <SettingContainer id="setting-close-chained-tabs">
      <SwitchSetting
        label={t("settings:closeChainedTabs.label")}
        description={t("settings:closeChainedTabs.description")}
        checked={alwaysClose}
        onChange={setAlwaysClose}
        testId="close-chained-tabs-toggle"
      />
    </SettingContainer>
  );
}
