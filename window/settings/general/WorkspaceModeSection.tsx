/*
 * Renders the section that switches between the "code" and "studio" modes. The control shows the
 * mode from the hook and hands the chosen id to `switchWorkspaceMode`, which is imported and
 * passed on directly instead of being fetched through a setter hook.
 */
import { switchWorkspaceMode, useWorkspaceMode } from "../../core";
import { useTranslation } from "../../i18n";
import {
  Segmented,
  SettingContainer,
  SettingDescription,
  SettingLabel,
  SettingRow,
  SettingTitle,
} from "../../kit";

export function WorkspaceModeSection() {
  const { t } = useTranslation();
  // Names both the row and the control, while the section title has a text of its own.
  const label = t("settings:workspaceMode.label");
  return (
    <SettingContainer id="setting-workspace-mode">
      <SettingTitle>{t("settings:workspaceMode.title")}</SettingTitle>
      <SettingRow>
        <SettingLabel>{label}</SettingLabel>
        <Segmented
          label={label}
          value={useWorkspaceMode()}
          onChange={switchWorkspaceMode}
          testIdPrefix="workspace-mode"
          options={(["code", "studio"] as const).map((id) => ({
            id,
            label: t(`settings:workspaceMode.mode.${id}`),
          }))}
        />
      </SettingRow>
      <SettingDescription>{t("settings:workspaceMode.description")}</SettingDescription>
    </SettingContainer>
  );
}
