/*
 * Binds the settings window to the pages in SETTINGS_PAGES.
 */
import { WindowSettings } from "../../settings";
import { SETTINGS_PAGES } from "../features/settingsPages";

export const AppSettings = () => <WindowSettings pages={SETTINGS_PAGES} />;
