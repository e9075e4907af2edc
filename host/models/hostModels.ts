import type { ModelPreset, ModelProvider } from "../../contract";
import type { Settings } from "../settings/openSettings";
import type { Vault } from "../settings/openVault";

/** The models for work that the host starts by itself. Kept in memory only, since they carry keys. */
export interface HostModels {
  /** the model for small tasks; nothing before a window has chosen one */
  helper(): ModelPreset | undefined;
  setHelper(preset: ModelPreset | null): void;
  /** whether a window has said yet which it is, or that there is none */
  isHelperTold(): boolean;
  whenHelperTold: Promise<void>;
  /** those whose key a window found valid, and the user's own, which can't always be checked */
  providers(): ModelProvider[];
  setCheckedProviders(providers: ModelProvider[]): void;
}

export function createHostModels({ settings, vault }: { settings: Settings; vault: Vault }): HostModels {
  let checked: ModelProvider[] = [];
  let chosen: ModelPreset | undefined;
  let isTold = false;
  let markTold = () => {};
  return {
    whenHelperTold: new Promise((resolve) => {
      markTold = resolve;
    }),
    helper: () => chosen,
    setHelper: (preset) => {
      chosen = preset ?? undefined;
      isTold = true;
      markTold();
    },
    isHelperTold: () => isTold,
    providers: () => {
      const own = customProviders(settings).filter(({ id }) => !checked.some((other) => other.id === id));
      return [
        ...checked,
        ...own.map((provider) => ({ ...provider, apiKey: vault.providerKey(provider.id) ?? "" })),
      ];
    },
    setCheckedProviders: (providers) => {
      checked = providers;
    },
  };
}

/** As stored, without keys. */
export const customProviders = (settings: Settings): ModelProvider[] =>
  (settings.get("customProviders") as ModelProvider[] | undefined) ?? [];
