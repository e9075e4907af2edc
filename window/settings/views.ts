/*
 * Gives the settings pages as lazy views, so that a page's code is loaded through a dynamic import
 * instead of together with this module. Each loader picks a named export, which must keep its name
 * in the page's module. A static import of the same module elsewhere would load it early again.
 */
import { lazyView, type SettingsPageProps } from "../kit";

export const CodeSettingsPage = lazyView<SettingsPageProps>(
  async () => (await import("./code/CodeSettingsPage")).CodeSettingsPage,
);
export const GeneralSettingsPage = lazyView<SettingsPageProps>(
  async () => (await import("./general/GeneralSettingsPage")).GeneralSettingsPage,
);
export const PermissionsSettingsPage = lazyView<SettingsPageProps>(
  async () => (await import("./permissions/PermissionsSettingsPage")).PermissionsSettingsPage,
);
export const PhoneAccessSettings = lazyView<SettingsPageProps>(
  async () => (await import("./phoneAccess/PhoneAccessSettings")).PhoneAccessSettings,
);
export const PrivacySettingsTab = lazyView<SettingsPageProps>(
  async () => (await import("./privacy/PrivacySettingsTab")).PrivacySettingsTab,
);
export const ShortcutsSettingsPage = lazyView<SettingsPageProps>(
  async () => (await import("./shortcuts/KeyboardShortcutsSection")).ShortcutsSettingsPage,
);
/**
 * Typed with object because the component takes no props.
 */
export const ShortcutGroups = lazyView<object>(
  async () => (await import("./shortcuts/ShortcutGroups")).ShortcutGroups,
);
