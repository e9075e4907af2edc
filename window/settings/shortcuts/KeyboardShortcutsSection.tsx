/*
 * Lays out the settings page for shortcuts: a title, a description and the groups, in one section
 * that adapts to its width.
 */
import { useTranslation } from "../../i18n";
import { SettingContainer, SettingInfo, SettingsPage, SettingTitle, useCompactWidth } from "../../kit";
import { ShortcutGroups } from "./ShortcutGroups";

function KeyboardShortcutsSection() {
  const { t } = useTranslation();
  const { ref, isCompact } = useCompactWidth(420);
  // With undefined React omits data-compact, whereas false would be written out as "false" and
  // still match [data-compact].
  return (
    <SettingContainer id="setting-shortcuts" ref={ref} data-compact={isCompact || undefined}>
      <SettingTitle>{t("settings:shortcuts.title")}</SettingTitle>
      <SettingInfo>{t("settings:shortcuts.description")}</SettingInfo>
      <ShortcutGroups />
    </SettingContainer>
  );
}

export const ShortcutsSettingsPage = () => (
  <SettingsPage>
    <KeyboardShortcutsSection />
  </SettingsPage>
);
