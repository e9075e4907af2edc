import type { ModelProvider } from "../../../contract";
import { type ApiKeyValidationState, canFetchModels, type KeyValidationStates } from "../../catalogue";
import { getErrorMessage, LogCategory, logger, useGlobalStore } from "../../core";
import { i18n } from "../../i18n";
import { askForKeyCheck } from "./askForKeyCheck";
import { toKeyValidationState } from "./toKeyValidationState";

/** Keys that no listing of models proves. */
const findKeyedProviders = (providers: readonly ModelProvider[]): ModelProvider[] =>
  providers.filter((provider) => !canFetchModels(provider) && provider.apiKey.trim());

export const hasUncheckedKey = (providers: readonly ModelProvider[], states: KeyValidationStates): boolean =>
  findKeyedProviders(providers).some(({ id }) => (states[id]?.status ?? "idle") === "idle");

/** Checks the keys in the vault. One that was found good stays so: the network may just be down. */
export function revalidateStoredKeys(): void {
  const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
  for (const provider of findKeyedProviders(providers))
    if (apiKeyValidationStatus[provider.id]?.status !== "valid") void validateProviderApiKey(provider);
}

const LISTING_HOLDS_MS = 24 * 60 * 60 * 1000;

/** Asks the vendors of good keys for their models once a day. Whatever they answer, a key stays good. */
export function refreshModelListings(now = Date.now()): void {
  const { providers, apiKeyValidationStatus, modelListings } = useGlobalStore.getState();
  for (const provider of findKeyedProviders(providers)) {
    const isFresh = now - (modelListings[provider.id]?.listedAt ?? 0) < LISTING_HOLDS_MS;
    if (provider.isPredefined && !isFresh && apiKeyValidationStatus[provider.id]?.status === "valid")
      askForKeyCheck(provider).catch(() => {});
  }
}

async function validateProviderApiKey(provider: ModelProvider): Promise<void> {
  const { id, name, apiKey } = provider;
  const tell = (state: ApiKeyValidationState) => {
    const now = useGlobalStore.getState();
    // The user may have typed another key meanwhile, which has its own check.
    if ((now.providerApiKeys[id] ?? "") === apiKey) now.updateApiKeyValidationStatus(id, state);
  };
  logger.info(LogCategory.RENDERER, `[API Validation] Starting validation for ${name}`);
  tell({ status: "loading" });
  const state = await askHost(provider);
  logger.info(LogCategory.RENDERER, `[API Validation] ${name}: ${state.status} ${state.message ?? ""}`);
  tell(state);
}

async function askHost(provider: ModelProvider): Promise<ApiKeyValidationState> {
  try {
    return toKeyValidationState(await askForKeyCheck(provider), {
      unsupported: i18n.t("settings:models.provider.hint.modelListingUnsupported"),
      failed: i18n.t("settings:apiKeyValidation.validationFailed"),
    });
  } catch (error) {
    return { status: "invalid", message: getErrorMessage(error) };
  }
}
