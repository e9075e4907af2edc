import { type ModelPreset, type ModelProvider, readProviders } from "../../contract";
import type { Caller } from "../channels";
import type { Settings } from "../settings/openSettings";
import type { Vault } from "../settings/openVault";
import type { Project } from "../storage/knownProjects";
import type { Windows } from "../windows/windows";

/**
 * The models that the host can use for work of its own. Vantre's windows report them. They are only kept in memory,
 * since they contain API keys.
 */
export interface HostModels {
  /** the model for small tasks, such as chat titles, as last chosen in one of the project's windows */
  helper(project?: Project): ModelPreset | undefined;
  setHelper(from: Caller, preset: ModelPreset | null, project?: Project): void;
  /** whether a window has already reported its model for small tasks, or that it has none */
  isHelperTold(project?: Project): boolean;
  whenHelperTold(project: Project): Promise<void>;
  /** the providers whose API key a window has found valid, and all providers that the user added */
  providers(): ModelProvider[];
  setCheckedProviders(providers: ModelProvider[]): void;
}

export function createHostModels({
  settings,
  vault,
  windows,
}: {
  settings: Settings;
  vault: Vault;
  windows: Windows;
}): HostModels {
  let checked: ModelProvider[] = [];
  let chosen: ModelPreset | undefined;
  let isTold = false;
  const byPage = new Map<string, { project: Project; preset?: ModelPreset }>();
  const waiting: (() => void)[] = [];
  windows.onPageGone(({ pageId }) => byPage.delete(pageId));
  const toldFor = (project?: Project) =>
    project ? [...byPage.values()].findLast((told) => told.project.id === project.id) : undefined;
  return {
    whenHelperTold: async (project) => {
      while (!toldFor(project)) await new Promise<void>((wake) => waiting.push(wake));
    },
    helper: (project) => (toldFor(project) ?? { preset: chosen }).preset,
    setHelper: ({ pageId }, preset, project) => {
      chosen = preset ?? undefined;
      isTold = true;
      // The old entry is deleted first, so that the new one comes last in the map. `toldFor` takes the last one.
      byPage.delete(pageId);
      if (project) byPage.set(pageId, { project, preset: chosen });
      for (const wake of waiting.splice(0)) wake();
    },
    isHelperTold: (project) => (project ? toldFor(project) !== undefined : isTold),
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

/** The providers that the user added, without their keys. */
export const customProviders = (settings: Settings): ModelProvider[] =>
  storedProviders(settings).filter(({ isPredefined }) => !isPredefined);

export const storedProviders = (settings: Settings): ModelProvider[] =>
  readProviders(settings.get("customProviders"));
