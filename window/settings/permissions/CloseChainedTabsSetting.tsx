import { useTranslation } from "../../i18n";
import { SettingContainer, SwitchSetting } from "../../kit";
import { useCloseTabConfirmStore } from "../../workspace";

/** Whether an agent that continues in a new chat may close the old chat's tab without asking. */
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
