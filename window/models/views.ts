/*
 * Declares two settings pages whose modules come from dynamic imports, so importing the
 * declarations doesn't load the pages themselves.
 */
import { lazyView, type SettingsPageProps } from "../kit";

export const ModelsSettingsPage = lazyView<SettingsPageProps>(
  async () => (await import("./settings/ModelsSettingsPage")).ModelsSettingsPage,
);

export const CodeMapSettingsPage = lazyView<SettingsPageProps>(
  async () => (await import("./settings/codeMap/CodeMapSettingsPage")).CodeMapSettingsPage,
);
