import { LogCategory, logger, useGlobalStore } from "../../core";
import { localModelId } from "../catalogue";
import { findLocalEngineProvider } from "../localServer/findLocalEngineProvider";

const UNKNOWN_WINDOW = 8192;

/** Connects the model server that runs on this machine, unless the user has connected one by then. */
export async function showLocalServer(): Promise<void> {
  const { port, models } = await window.hostAPI.probeLocalModels();
  const store = useGlobalStore.getState();
  const provider = findLocalEngineProvider(store.providers);
  if (!provider || provider.models.length > 0) return;
  // What was told of the connection belongs to an earlier run.
  store.updateLocalServerConnectionState(provider.id, { isFetching: false });
  if (!port || models.length === 0)
    return store.updateApiKeyValidationStatus(provider.id, { status: "idle" });

  const apiEndpoint = `http://localhost:${port}`;
  const found = models.map(({ name, temperature, maxTokens, maxOutTokens }) => ({
    id: localModelId(provider.id, name),
    name,
    temperature: temperature ?? 0,
    max_tokens: maxTokens || UNKNOWN_WINDOW,
    max_completion_tokens: maxOutTokens || UNKNOWN_WINDOW,
    apiEndpoint,
    isManual: false,
  }));
  store.updateProviderFields(provider.id, { apiEndpoint });
  store.setProviders(
    useGlobalStore
      .getState()
      .providers.map((each) => (each.id === provider.id ? { ...each, models: found } : each)),
  );
  store.updateApiKeyValidationStatus(provider.id, { status: "valid" });
  logger.info(
    LogCategory.RENDERER,
    "[CONTEXTS] [LOAD-PROVIDERS] Loaded {} local models: {}",
    found.length,
    found.map(({ name }) => name),
  );
}
