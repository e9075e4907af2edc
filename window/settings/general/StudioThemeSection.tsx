/*
 * Renders the section in which the user picks the dark or the light theme. The current theme and
 * its setter both come from core hooks, and the control passes the chosen id straight to the
 * setter.
 */
import { useSetTheme, useTheme } from "../../core";
import { useTranslation } from "../../i18n";
import {
  Segmented,
  SettingContainer,
  SettingDescription,
  SettingLabel,
  SettingRow,
  SettingTitle,
} from "../../kit";

export function StudioThemeSection() {
  const { t } = useTranslation();
  const theme = useTheme();
  const setTheme = useSetTheme();
  const label = t("settings:workspaceMode.theme.label");
  // `as const` keeps the ids as the literal types "dark" and "light". Without it they would widen
  // to string.
  return (
    <SettingContainer id="setting-studio-theme">
      <SettingTitle>{label}</SettingTitle>
      <SettingRow>
        <SettingLabel>{label}</SettingLabel>
        <Segmented
          label={label}
          value={theme}
          onChange={setTheme}
          testIdPrefix="studio-theme"
          options={(["dark", "light"] as const).map((id) => ({
            id,
            label: t(`settings:workspaceMode.theme.${id}`),
          }))}
        />
      </SettingRow>
      <SettingDescription>{t("settings:workspaceMode.theme.description")}</SettingDescription>
    </SettingContainer>
  );
}
