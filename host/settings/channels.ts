import { isRecord } from "../../contract";
import type { MessageHandlers, RequestHandlers } from "../channels";
import type { KnownProjects } from "../storage/knownProjects";
import type { Windows } from "../windows/windows";
import { setAutostart } from "./autostart";
import type { Settings } from "./openSettings";
import type { Vault } from "./openVault";
import { findRecentProjects, onlyUsersProjects, recentProjects } from "./recentProjects";

interface SettingsServices {
  settings: Settings;
  vault: Vault;
  known: Pick<KnownProjects, "at">;
  windows: Pick<Windows, "broadcast">;
  /** the command that starts this program with this data folder */
  startCommand: string[];
}

export function settingsChannels({ settings, vault, known, windows, startCommand }: SettingsServices) {
  // Another window of Vantre may have changed the setting again by now. So this sends the present value, and not the
  // one in the event.
  settings.onChange(({ key }) => windows.broadcast("store:changed", { key, value: settings.get(key) }));
  // API keys aren't sent in events. The event without a value makes the windows read the keys again.
  vault.onChange((key) => windows.broadcast("store:changed", { key, value: undefined }));

  const requests = {
    "store:get": async (_caller, key) => {
      if (key === "recentProjects") await findRecentProjects(settings, known);
      return settings.get(key);
    },
    "store:set": (_caller, key, value) =>
      settings.set(
        key,
        key === "recentProjects" ? onlyUsersProjects(value, recentProjects(settings)) : value,
      ),
    "store:merge": (_caller, key, fields) => {
      const stored = settings.get(key);
      return settings.set(key, { ...(isRecord(stored) ? stored : {}), ...fields });
    },
    "store:delete": (_caller, key) => settings.delete(key),
    "store:getAll": () => settings.getAll(),
    // The window can move old settings from the browser's `localStorage` to the host. This host has always stored the
    // settings itself, so there is nothing to move.
    "store:getMigrationVersion": () => 1,
    "migration:getProgress": () => ({ overallPercent: 100, steps: [] }),
    "migration:retry": () => {},
    "store:getPath": () => settings.path,
    "store:setApiKey": (_caller, providerId, key) => vault.setProviderKey(providerId, key),
    "store:deleteApiKey": (_caller, providerId) => vault.setProviderKey(providerId, ""),
    "store:beginKeysAnew": () => vault.beginAnew(),
    "store:hasApiKey": (_caller, providerId) => vault.providerKey(providerId) !== undefined,
    "store:getAllApiKeys": () => vault.providerKeys(),
    "store:setServiceApiKey": (_caller, service, key) => vault.setServiceKey(service, key),
    "store:deleteServiceApiKey": (_caller, service) => vault.setServiceKey(service, ""),
    "store:hasServiceApiKey": (_caller, service) => vault.serviceKey(service) !== undefined,
    "app-behavior:get": () => settings.appBehavior(),
    "app-behavior:set-start-on-boot": async (_caller, enabled) => {
      const startOnBoot = await setAutostart(enabled, startCommand);
      await settings.setAppBehavior({ startOnBoot });
      return startOnBoot;
    },
    "app-behavior:set-minimize-to-tray": (_caller, minimizeToTray) =>
      settings.setAppBehavior({ minimizeToTray }),
  } satisfies Partial<RequestHandlers>;
  const messages = {
    "migration:localStorage-data": () => {},
    "migration:pong": () => {},
  } satisfies Partial<MessageHandlers>;
  return { requests, messages };
}
