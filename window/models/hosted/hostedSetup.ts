/*
 * Keeps the hosted provider's key, models and prices in step with the account. A run clears the
 * key when the account doesn't pay; otherwise it stores the key, then discovers models if there
 * are none, or else applies the gateway's prices and limits. Storing the models changes the
 * providers, and the run which that causes does the next step. Two variables shared by the runs
 * prevent a second discovery at the same time and repeated overrides for one key.
 */
import { type ApiKeyValidationState, applyModelInfoBudgets } from "../../catalogue";
import { getErrorMessage, isSameValue, LogCategory, logger, useGlobalStore } from "../../core";
import { discoverProviderModels } from "../discovery/discoverProviderModels";
import { fetchModelInfo } from "../discovery/fetchModelInfo";
import { enrichVantreModel } from "./enrichVantreModel";

const ID = "vantre";
/**
 * Fetches the state on each call, since a snapshot held across a wait would be out of date.
 */
const store = () => useGlobalStore.getState();
const hosted = () => store().providers.find(({ id }) => id === ID);

function setStatus(state: ApiKeyValidationState): void {
  if (!isSameValue(store().apiKeyValidationStatus[ID], state))
    store().updateApiKeyValidationStatus(ID, state);
}

/**
 * Returns the function that sets up the hosted provider. It runs after every change of the providers,
 * including its own changes. So it writes only what differs, and reads the provider again after every wait.
 */
export function createHostedSetup(isPaid: () => boolean): () => Promise<void> {
  let isDiscovering = false;
  let lastOverridesKey: string | undefined;

  async function discover(endpoint: string, key: string): Promise<void> {
    // Set before the first wait, so that runs caused in the meantime see it and don't start
    // another request.
    isDiscovering = true;
    setStatus({ status: "loading" });
    try {
      const models = (await discoverProviderModels(endpoint, key)).map(enrichVantreModel);
      // Payment may have ended during the request; the models are then thrown away.
      if (!isPaid()) return setStatus({ status: "idle" });
      // An empty list is handled like a failure: the catch below turns it into the status
      // "invalid" with this message.
      if (models.length === 0) throw new Error("No models found");
      // Maps over the providers as they are now, which keeps changes made to others during the
      // request.
      store().setProviders(store().providers.map((one) => (one.id === ID ? { ...one, models } : one)));
      setStatus({ status: "valid", lastValidatedKey: key });
    } catch (error) {
      setStatus({ status: "invalid", message: getErrorMessage(error) || "Failed to fetch models" });
    } finally {
      isDiscovering = false;
    }
  }

  async function run(): Promise<void> {
    if (!hosted()) return;
    if (!isPaid()) {
      // With the key already empty there is nothing to undo. This also ends the run that clearing
      // the key sets off.
      if (!hosted()?.apiKey) return;
      store().updateProviderApiKey(ID, "");
      return setStatus({ status: "idle", lastValidatedKey: "" });
    }
    const key = await window.authAPI.getVantreApiKey();
    const provider = hosted();
    if (!isPaid() || !provider) return;
    if (!key) return setStatus({ status: "invalid" });
    // The write causes another run, which finds the keys equal and doesn't write again.
    if (key !== provider.apiKey) store().updateProviderApiKey(ID, key);
    if (provider.models.length === 0) return isDiscovering ? undefined : discover(provider.apiEndpoint, key);
    setStatus({ status: "valid", lastValidatedKey: key });
    if (key === lastOverridesKey) return;
    // Remembered before the wait, because the updates that follow change the providers and start
    // further runs with the same key.
    lastOverridesKey = key;
    await applyModelInfo(provider.apiEndpoint, key);
  }

  return () =>
    run().catch((error) =>
      logger.warn(LogCategory.RENDERER, "[useVantreAutoSetup] Set-up failed: {}", getErrorMessage(error)),
    );
}

async function applyModelInfo(endpoint: string, key: string): Promise<void> {
  const { pricing, contextWindows } = await fetchModelInfo(endpoint, key);
  // Read after the request, so models that were changed or removed meanwhile aren't written back
  // from an old copy.
  const models = hosted()?.models ?? [];
  const priced = models.map((model) => ({ ...model, ...pricing.get(model.name.toLowerCase()) }));
  // Compares by position, so `applyModelInfoBudgets` has to keep the order and number of the
  // models.
  const changed = applyModelInfoBudgets(priced, contextWindows).filter(
    (model, at) => !isSameValue(model, models[at]),
  );
  // Writes only the two limits and two prices, and only for models that differ; a run without
  // differences leaves the store alone.
  for (const { id, max_tokens, max_completion_tokens, input_cpm, output_cpm } of changed)
    store().updateModelOnProvider(ID, id, { max_tokens, max_completion_tokens, input_cpm, output_cpm });
  if (changed.length === 0) return;
  const told = changed.map(
    (one) =>
      `${one.name}: ${one.input_cpm}/${one.output_cpm} cpm, ${one.max_tokens} ctx / ${one.max_completion_tokens} out`,
  );
  logger.info(
    LogCategory.RENDERER,
    "[useVantreAutoSetup] Applied gateway overrides to Vantre models: {}",
    told.join("; "),
  );
}
