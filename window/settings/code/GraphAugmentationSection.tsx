/*
 * Shows one switch for graph augmentation. It holds no state of its own: the value is read from
 * the stored setting, and the setter from core is passed straight on as the change handler.
 */
import { useEnableGraphAugmentation, useSetEnableGraphAugmentation } from "../../core";
import { useTranslation } from "../../i18n";
import { SettingContainer, SettingTitle, SwitchSetting } from "../../kit";

export function GraphAugmentationSection() {
  const { t } = useTranslation();
  return (
    <SettingContainer id="setting-graph-augmentation">
      <SettingTitle>{t("settings:graphAugmentation.title")}</SettingTitle>
      <SwitchSetting
        label={t("settings:graphAugmentation.enableLabel")}
        description={t("settings:graphAugmentation.description")}
        checked={useEnableGraphAugmentation()}
        onChange={useSetEnableGraphAugmentation()}
      />
    </SettingContainer>
  );
}
