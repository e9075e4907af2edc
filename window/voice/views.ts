/*
 * Puts off importing the settings page until `lazyView` calls the loader.
 */
import { lazyView, type SettingsPageProps } from "../kit";

export const VoiceSettingsPage = lazyView<SettingsPageProps>(
  async () => (await import("./settings/VoiceSettingsPage")).VoiceSettingsPage,
);
