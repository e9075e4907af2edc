import { join } from "node:path";
import { isLocalEndpoint, normalizeEndpointUrl } from "../../contract";
import type { RequestHandlers } from "../channels";
import { ownerOf } from "../network/ownerOf";
import type { Settings } from "../settings/openSettings";
import { customProviders, type HostModels } from "./hostModels";
import { checkKey } from "./listing/checkKey";
import { discoverModels } from "./listing/discoverModels";
import { probeLocalModels } from "./listing/probeLocalModels";
import { readModelInfo } from "./listing/readModelInfo";
import { openModelNotes } from "./openModelNotes";

interface ModelServices {
  dataDir: string;
  settings: Settings;
  hostModels: HostModels;
}

export function modelsChannels({ dataDir, settings, hostModels }: ModelServices) {
  const notes = openModelNotes(join(dataDir, "models.json"), console.error);
  const takenPorts = () => localPorts(customProviders(settings).map(({ apiEndpoint }) => apiEndpoint));
  const requests = {
    "providers:get": () => customProviders(settings),
    "providers:set": (_caller, providers) =>
      settings.set(
        "customProviders",
        providers.filter(({ isPredefined, isVantreProvider }) => !isPredefined && !isVantreProvider),
      ),
    "on-provider-load": (_caller, providers) => hostModels.setCheckedProviders(providers),
    "on-merge-model-update": (caller, preset, project) => hostModels.setHelper(caller, preset, project),
    "provider:list-models": (_caller, { provider, apiEndpoint, apiKey }) =>
      checkKey(provider, apiEndpoint, apiKey),
    "provider:discover-models": async (_caller, { endpoint, apiKey }) => {
      const result = await discoverModels(endpoint, apiKey);
      const [port] = result.ok ? localPorts([result.endpoint]) : [];
      if (port && !takenPorts().includes(port))
        notes.setLocalServer({ port, owner: await ownerOf(port) }).catch(console.error);
      return result;
    },
    "provider:model-info": (_caller, { endpoint, apiKey }) => readModelInfo(endpoint, apiKey),
    "probe-local-models": async () => probeLocalModels(await notes.localServer(), takenPorts()),
    "project:set-merge-model": (_caller, project, selection) => notes.setHelperModel(project, selection),
    "project:get-merge-model": (_caller, project) => notes.helperModel(project),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}

const localPorts = (endpoints: string[]): number[] =>
  endpoints
    .map((endpoint) => normalizeEndpointUrl(endpoint))
    .filter((endpoint) => URL.canParse(endpoint) && isLocalEndpoint(endpoint))
    .map((endpoint) => Number(new URL(endpoint).port || 80));
