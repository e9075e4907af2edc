/*
 * Answers requests about model providers: it reads and stores the provider list, asks servers
 * which models they have, and keeps the helper model of a project. Handlers that take an endpoint
 * pass it through `localServers.check` first, and a failed check becomes an ordinary result
 * instead of a rejected request. Provider changes go through the `customProviders` setting, which
 * is also cleared of served models once, when the handlers are created.
 */
import { type DiscoveryResult, type ModelProvider, withChanges } from "../../contract";
import type { RequestHandlers } from "../channels";
import { inProject } from "../channels/inProject";
import type { Settings } from "../settings/openSettings";
import type { Vault } from "../settings/openVault";
import type { KnownProjects } from "../storage/knownProjects";
import { customProviders, type HostModels, storedProviders } from "./hostModels";
import { checkKey } from "./listing/checkKey";
import { discoverModels } from "./listing/discoverModels";
import { probeLocalModels } from "./listing/probeLocalModels";
import { readModelInfo } from "./listing/readModelInfo";
import { type LocalServers, localPortOf } from "./localServers";
import type { ModelNotes } from "./openModelNotes";

interface ModelServices {
  modelNotes: ModelNotes;
  localServers: LocalServers;
  settings: Settings;
  vault: Vault;
  hostModels: HostModels;
  known: KnownProjects;
}

export function modelsChannels({
  modelNotes: notes,
  localServers,
  settings,
  vault,
  hostModels,
  known,
}: ModelServices) {
  // Reads the settings on every call, so that providers added since then count. Endpoints without
  // a local port add nothing to the list.
  const takenPorts = () =>
    customProviders(settings).flatMap(({ apiEndpoint }) => localPortOf(apiEndpoint) ?? []);
  // Replaces the whole list, so callers must include the entries to keep. That's why
  // `providers:set` puts the stored predefined providers back and ignores those that the caller
  // sends.
  const store = (providers: ModelProvider[]) => settings.set("customProviders", providers);
  forgetServedModels(settings);
  const requests = {
    "providers:get": () => customProviders(settings),
    "providers:set": (_caller, providers) =>
      store([
        ...storedProviders(settings).filter(({ isPredefined }) => isPredefined),
        ...providers.filter(({ isPredefined, isVantreProvider }) => !isPredefined && !isVantreProvider),
      ]),
    "providers:change": async (_caller, changes) => {
      // A change of `null` removes the provider. The list is stored first, so if that fails, no
      // key is deleted. Keys also stay while the vault reports a failure.
      await store(withChanges(storedProviders(settings), changes));
      // Deletes the API keys of removed providers.
      for (const [id, change] of Object.entries(changes))
        if (change === null && !vault.failure) await vault.setProviderKey(id, "");
    },
    "on-provider-load": (_caller, providers) => hostModels.setCheckedProviders(providers),
    "on-merge-model-update": (caller, preset, path) =>
      hostModels.setHelper(caller, preset, path ? known.at(path) : undefined),
    "provider:list-models": (_caller, { provider, apiEndpoint = "", apiKey }) =>
      localServers.check(apiEndpoint, apiEndpoint).then(
        (endpoint) => checkKey(provider, endpoint, apiKey),
        ({ message }: Error) => ({ ok: false, error: message }),
      ),
    "provider:discover-models": async (_caller, { endpoint, apiKey, isUsers }) => {
      if (isUsers) await localServers.connect(endpoint);
      // The second callback handles only a failed check. An error from `discoverModels` itself
      // rejects the request.
      const result = await localServers.check(endpoint, endpoint).then(
        (checked) => discoverModels(checked, apiKey),
        ({ message }: Error): DiscoveryResult => ({ ok: false, models: [], endpoint, error: message }),
      );
      // Uses the endpoint in the result, which may differ from the requested one.
      const port = result.ok ? localPortOf(result.endpoint) : undefined;
      // If Vantre doesn't run this local server itself and the user hasn't added it as a provider, its port is stored,
      // so that `probe-local-models` finds it again.
      const isOthers = port && !localServers.engines.has(port) && !takenPorts().includes(port);
      // Not awaited, so the answer doesn't depend on this write.
      if (isOthers) notes.setLocalServer(port).catch(console.error);
      return result;
    },
    "provider:model-info": (_caller, { endpoint, apiKey }) =>
      localServers.check(endpoint, endpoint).then(
        (checked) => readModelInfo(checked, apiKey),
        () => null,
      ),
    "probe-local-models": async () => probeLocalModels(await notes.localServer(), takenPorts()),
    ...inProject(known, {
      "project:set-merge-model": (_caller, project, selection) => notes.setHelperModel(project, selection),
      "project:get-merge-model": (_caller, project) => notes.helperModel(project),
    }),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}

/** Forgets the models that a local server listed before the host's restart. The server may no longer run. */
function forgetServedModels(settings: Settings): void {
  const stored = storedProviders(settings);
  // Compares with `false` exactly: of three models with `isManual` false, true and undefined, only
  // the first is dropped.
  const isServed = ({ isPredefined, models }: ModelProvider) =>
    isPredefined && models.some(({ isManual }) => isManual === false);
  // Avoids writing the settings at startup when there is nothing to forget.
  if (!stored.some(isServed)) return;
  const left = stored.map((provider) =>
    isServed(provider)
      ? { ...provider, models: provider.models.filter(({ isManual }) => isManual !== false) }
      : provider,
  );
  settings.set("customProviders", left).catch(console.error);
}
