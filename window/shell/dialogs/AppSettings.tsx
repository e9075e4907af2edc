import type { ComponentProps } from "react";
import { SettingsModal, WindowSettings } from "../../settings";
import { SETTINGS_PAGES } from "../features/settingsPages";

export const AppSettings = () => <WindowSettings pages={SETTINGS_PAGES} />;

/** The same settings, for a view that opens and closes them itself. */
export const AppSettingsModal = (props: Omit<ComponentProps<typeof SettingsModal>, "pages">) => (
  <SettingsModal pages={SETTINGS_PAGES} {...props} />
);
