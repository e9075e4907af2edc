export { useSettingsModalStore } from "./modal/settingsModalStore";
export type { SettingsPages } from "./modal/settingsPages";
export { WindowSettings } from "./modal/WindowSettings";
export { SignInRequiredNotice, useSignInRequiredGuard } from "./phoneAccess/signInGuard";
export { readSettingsTab, SETTINGS_TAB_LABELS, SettingsTab } from "./settingsTabs";
export * from "./views";
