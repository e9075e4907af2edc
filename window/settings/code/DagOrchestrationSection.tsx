/*
 * Shows the switch for DAG orchestration and, while it is on, the editor for the models of its
 * attempts.
 */
import { useEnableDAGOrchestration, useSetEnableDAGOrchestration } from "../../core";
import { useTranslation } from "../../i18n";
import { SettingContainer, SettingTitle, SwitchSetting } from "../../kit";
import { OrchestrationModelsEditor } from "./OrchestrationModelsEditor";

export function DagOrchestrationSection() {
  const { t } = useTranslation();
  // Drives both the switch and the editor, so the two can't disagree. Switching off unmounts the
  // editor but clears no models here.
  const isEnabled = useEnableDAGOrchestration();
  return (
    <SettingContainer id="setting-dag-orchestration">
      <SettingTitle>{t("settings:dagOrchestration.title")}</SettingTitle>
      <SwitchSetting
        label={t("settings:dagOrchestration.enableLabel")}
        description={t("settings:dagOrchestration.description")}
        checked={isEnabled}
        onChange={useSetEnableDAGOrchestration()}
        testId="dag-orchestration-toggle"
      />
      {isEnabled && <OrchestrationModelsEditor />}
    </SettingContainer>
  );
}
