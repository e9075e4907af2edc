import type { ComponentType } from "react";
import type { TextKey } from "../../i18n";
import type { SettingsPageProps } from "../../kit";
import { CodeIcon, EyeOffIcon, type Icon, KeyboardIcon, LockIcon, PlugIcon, SettingsIcon } from "../../kit";
import { ModelsSettingsPage } from "../../models";
import { CodeSettingsPage } from "../code/CodeSettingsPage";
import { GeneralSettingsPage } from "../general/GeneralSettingsPage";
import { PermissionsSettingsPage } from "../permissions/PermissionsSettingsPage";
import { PrivacySettingsTab } from "../privacy/PrivacySettingsTab";
import { SETTINGS_TAB_GROUPS, type SettingsTab } from "../settingsTabs";
import { ShortcutsSettingsPage } from "../shortcuts/KeyboardShortcutsSection";

interface SettingsPageEntry {
  title: TextKey;
  icon: Icon;
  Page: ComponentType<SettingsPageProps>;
}

/** The page of each tab. A tab without a page isn't offered. */
const settingsPages: Partial<Record<SettingsTab, SettingsPageEntry>> = {
  general: { title: "settings:tabs.general", icon: SettingsIcon, Page: GeneralSettingsPage },
  llm_providers: { title: "settings:tabs.models.alt", icon: PlugIcon, Page: ModelsSettingsPage },
  shortcuts: { title: "settings:tabs.shortcuts.alt", icon: KeyboardIcon, Page: ShortcutsSettingsPage },
  privacy_analytics: { title: "settings:tabs.privacy.alt", icon: EyeOffIcon, Page: PrivacySettingsTab },
  code: { title: "settings:tabs.code", icon: CodeIcon, Page: CodeSettingsPage },
  permissions: { title: "settings:tabs.permissions", icon: LockIcon, Page: PermissionsSettingsPage },
};

/** The tabs that have a page, in the order of the rail. */
export const offeredTabs = SETTINGS_TAB_GROUPS.flatMap(({ tab, group }) => {
  const entry = settingsPages[tab];
  return entry ? [{ tab, group, ...entry }] : [];
});
