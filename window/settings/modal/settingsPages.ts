import type { TextKey } from "../../i18n";
import type { Icon, LazyView, SettingsPageProps } from "../../kit";
import { SETTINGS_TAB_GROUPS, type SettingsTab } from "../settingsTabs";

interface SettingsPageEntry {
  title: TextKey;
  icon: Icon;
  Page: LazyView<SettingsPageProps>;
}

export type SettingsPages = Partial<Record<SettingsTab, SettingsPageEntry>>;

/** The tabs that have a page, in the order in which they are shown. */
export const offeredTabsOf = (pages: SettingsPages) =>
  SETTINGS_TAB_GROUPS.flatMap(({ tab, group }) => {
    const entry = pages[tab];
    return entry ? [{ tab, group, ...entry }] : [];
  });
