import { type ModelProvider, normalizeEndpointUrl, type ProviderModel } from "../../../contract";
import {
  isManualModel,
  LOCAL_PROVIDER,
  localModelId,
  modelsByName,
  ownModelsBeside,
  withListedModels,
} from "../../catalogue";
import { getErrorMessage, type LocalServerConnectionState, useGlobalStore } from "../../core";
import { discoverProviderModels } from "../discovery/discoverProviderModels";
import { failureText } from "../failureText";
import { stopTrying, tryAgainLater } from "../keys/outages";
import { useLocalEngineStore } from "../localEngine/localEngineStore";
import { findLocalEngineProvider } from "./findLocalEngineProvider";
import { isSameLocalEndpoint, isSameLocalServer } from "./localEndpoints";

/** What the local engine reports about the one model that it serves. */
export interface ServedModel {
  displayName?: string | null;
  contextSize?: number | null;
}

export interface LocalConnection {
  status: "no-endpoint" | "no-local-provider" | "connected" | "failed";
  providerId: string | null;
  endpoint: string | null;
  models: ProviderModel[];
  error: string | null;
}

const NOTHING = { providerId: null, endpoint: null, models: [], error: null };

let newestAttempt = 0;

/**
 * Points the local provider at a server and stores the models that the server lists. Only the newest attempt
 * counts. If it fails, it's repeated automatically.
 */
export async function connectLocalServer(address: string, served?: ServedModel): Promise<LocalConnection> {
  stopTrying(LOCAL_PROVIDER.id);
  return connect(address, served);
}

async function connect(
  address: string,
  served: ServedModel = servedByEngine(address),
  isRepeated = false,
): Promise<LocalConnection> {
  newestAttempt += 1;
  const attempt = newestAttempt;
  const store = useGlobalStore.getState();
  const provider = findLocalProvider();
  if (!provider) return { status: "no-local-provider", ...NOTHING };
  const tell = (state: LocalServerConnectionState) =>
    store.updateLocalServerConnectionState(provider.id, state);
  if (!address.trim()) {
    tell({ isFetching: false });
    return { status: "no-endpoint", ...NOTHING };
  }

  const endpoint = isSameLocalEndpoint(provider.apiEndpoint, address)
    ? provider.apiEndpoint
    : normalizeEndpointUrl(address);
  store.updateProviderFields(provider.id, { apiEndpoint: endpoint });
  if (!isRepeated) tell({ isFetching: true });
  const place = { providerId: provider.id, endpoint };
  try {
    const discovered = await discoverProviderModels(endpoint, undefined, !isRepeated);
    if (attempt !== newestAttempt) throw new Error("Another server was chosen meanwhile");
    if (discovered.length === 0) throw new Error("No models found");
    const models = storeLocalModels(discovered, endpoint, served);
    store.updateApiKeyValidationStatus(provider.id, { status: "valid" });
    tell({ isFetching: false });
    stopTrying(provider.id);
    return { status: "connected", ...place, models, error: null };
  } catch (failure) {
    const error = getErrorMessage(failure) || "Connection failed";
    if (attempt === newestAttempt) {
      const errorMessage = failureText(error);
      store.updateApiKeyValidationStatus(provider.id, { status: "invalid", message: errorMessage });
      tell({ isFetching: false, errorMessage });
      tryAgainLater(provider.id, connectAgain);
    }
    return { status: "failed", ...place, models: [], error };
  }
}

/** Tries again only while the provider is still disconnected: another window may have connected it meanwhile. */
function connectAgain(): void {
  const provider = findLocalProvider();
  const { apiKeyValidationStatus } = useGlobalStore.getState();
  if (provider && apiKeyValidationStatus[provider.id]?.status === "invalid")
    void connect(provider.apiEndpoint, undefined, true);
}

/** Reloads the models of the user's own server, and reconnects the server if it was unreachable. */
export async function listOwnServer({ id, apiEndpoint }: ModelProvider): Promise<void> {
  const isAway = useGlobalStore.getState().apiKeyValidationStatus[id]?.status === "invalid";
  await (isAway ? connect(apiEndpoint, undefined, true) : listModelsAt(apiEndpoint));
}

/** Stores the models that the server at `address` lists. Returns whether there were any. */
export async function listModelsAt(address: string, served: ServedModel = {}): Promise<boolean> {
  const discovered = await discoverProviderModels(address);
  return discovered.length > 0 && storeLocalModels(discovered, address, served).length > 0;
}

function servedByEngine(address: string): ServedModel {
  const { engine } = useLocalEngineStore.getState();
  if (!engine || !isSameLocalEndpoint(engine.baseUrl, address)) return {};
  return { displayName: engine.displayName || engine.modelId, contextSize: engine.contextSize };
}

const findLocalProvider = (): ModelProvider | undefined =>
  findLocalEngineProvider(useGlobalStore.getState().providers);

/**
 * The local provider holds the models of two servers: the user's own and the program's engine. Only those of `address`
 * are replaced.
 */
function storeLocalModels(
  discovered: ProviderModel[],
  address: string,
  served: ServedModel,
): ProviderModel[] {
  const { updateProviderFields, setProviders } = useGlobalStore.getState();
  const provider = findLocalProvider();
  if (!provider) return [];
  const servers = [provider.apiEndpoint, useLocalEngineStore.getState().engine?.baseUrl];
  const other = servers.find((server) => server && !isSameLocalServer(server, address));
  const ofOther = provider.models.filter(
    (model) => !isManualModel(model) && isSameLocalServer(model.apiEndpoint, other),
  );
  const merged = mergeLocalModels(provider, discovered, served, ofOther);
  // `setProviders` alone would keep the address that a model of the same name had on another server.
  updateProviderFields(provider.id, merged);
  // This also completes saved choices of models that weren't listed before.
  setProviders(useGlobalStore.getState().providers);
  return merged.models;
}

/**
 * Joins the models that a server lists, those of the other server (`ofOther`) and those that the user has
 * added. Names that the user has changed stay.
 */
export function mergeLocalModels(
  provider: ModelProvider,
  discovered: readonly ProviderModel[],
  { displayName, contextSize }: ServedModel = {},
  ofOther: readonly ProviderModel[] = [],
): ReturnType<typeof withListedModels> {
  const isOnly = discovered.length === 1;
  const byName = modelsByName(provider.models);
  // A model that the user has renamed keeps its id, so a newly listed model with that id gets another one.
  const taken = new Set([...ofOther, ...ownModelsBeside(discovered, provider.models)].map(({ id }) => id));
  const listed = discovered.map((model, position) => {
    const id = localModelId(provider.id, model.name);
    const known = byName.get(model.name);
    const userName =
      known?.displayName !== model.name && known?.displayName !== model.displayName && known?.displayName;
    const isTaken = taken.has(id);
    taken.add(id);
    return {
      ...model,
      id: isTaken ? `${id}-${position}` : id,
      displayName: userName || (isOnly && displayName) || model.displayName,
      ...(isOnly && contextSize ? { max_tokens: contextSize } : {}),
    };
  });
  return withListedModels(provider, [...listed, ...ofOther]);
}
