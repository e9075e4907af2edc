import { vi } from "vitest";
import { type ProviderChanges, readProviders, type SettingsSnapshot, withChanges } from "../../contract";
import { createBridge } from "../../window/bridge";
import { createFakeTransport } from "../../window/bridge/fakeTransport";
// Prepared once, so that no test waits for it.
import "../../window/core";

/**
 * A window as it loads with these settings, before a host that keeps a settings store and a key vault.
 * The page's globals are needed, so a test file that opens one runs in a DOM.
 */
export async function openScriptedWindow(stored: Partial<SettingsSnapshot> = {}) {
  const { providerApiKeys = {}, ...settings } = structuredClone(stored);
  const snapshot = { apiKeyValidationStatus: {}, customProviders: [], providerApiKeys, ...settings };
  const host = createFakeTransport({ "store:getInitialState-sync": structuredClone(snapshot) });
  const store: Record<string, unknown> = settings;
  const vault: Record<string, string> = providerApiKeys;

  host.answer("store:get", (key: string) => store[key]);
  host.answer("store:getAll", () => store);
  host.answer("store:getMigrationVersion", () => 1);
  host.answer("store:set", (key: string, value: unknown) => {
    store[key] = value;
  });
  host.answer("store:merge", (key: string, fields: object) => {
    store[key] = { ...(store[key] as object), ...fields };
  });
  host.answer("providers:change", (changes: ProviderChanges) => {
    const changed = withChanges(readProviders(store.customProviders), changes);
    store.customProviders = changed.map(({ apiKey: _, ...provider }) => provider);
  });
  host.answer("store:getAllApiKeys", () => vault);
  host.answer("store:hasServiceApiKey", () => false);
  host.answer("store:setApiKey", (id: string, key: string) => {
    vault[id] = key;
  });
  host.answer("store:deleteApiKey", (id: string) => {
    delete vault[id];
  });

  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  vi.resetModules();
  const core = await import("../../window/core");
  core.connectCore({
    liveModelRequests: () => [],
    showTransientToast: () => {},
    applyWorkspaceModeSwitch: () => {},
    setCompanionResponseMode: () => {},
    retireCompanionCorner: () => {},
  });
  return { core, host, store, vault, global: core.useGlobalStore.getState };
}
