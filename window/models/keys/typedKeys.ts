import type { ModelProvider } from "../../../contract";
import { raise } from "../../bridge";
import { type ApiKeyValidationState, canFetchModels, countsAsGood } from "../../catalogue";
import { getErrorMessage, LogCategory, logger, useGlobalStore } from "../../core";
import { i18n } from "../../i18n";
import { storeModelRefreshResults } from "../discovery/applyModelRefreshResults";
import { refreshProviderModels } from "../discovery/refreshProviderModels";
import { connectLocalServer } from "../localServer/connectLocalServer";
import { askForKeyCheck } from "./askForKeyCheck";
import { stopTrying, tryAgainLater } from "./outages";
import { verdictOf } from "./verdict";

const TYPING_PAUSE_MS = 1500;
const timers = new Map<string, ReturnType<typeof setTimeout>>();
/** the newest check of each provider; the results of older checks are ignored */
const newest = new Map<string, symbol>();

const findProvider = (providerId: string): ModelProvider | undefined =>
  useGlobalStore.getState().providers.find(({ id }) => id === providerId);

const setState = (providerId: string, state: ApiKeyValidationState): void =>
  useGlobalStore.getState().updateApiKeyValidationStatus(providerId, state);

/** Checks a provider once the user stops typing. The results of checks that are already running are ignored. */
export function debouncedValidateApiKey(providerId: string): void {
  newest.delete(providerId);
  clearTimeout(timers.get(providerId));
  stopTrying(providerId);
  const provider = findProvider(providerId);
  if (!provider) return;
  if (provider.apiKey.trim() || canFetchModels(provider))
    timers.set(
      providerId,
      setTimeout(() => void validateApiKey(providerId), TYPING_PAUSE_MS),
    );
  else setState(providerId, { status: "idle" });
}

/**
 * Checks a provider now: by loading its models if it lists them, else by its key alone. `isUsers`: the user asked for
 * it, so a local server is reached even if another account of this machine runs it.
 */
export async function validateApiKey(providerId: string, isUsers = true): Promise<void> {
  clearTimeout(timers.get(providerId));
  const provider = findProvider(providerId);
  if (!provider) return;
  if (provider.isLocal) return void (await connectLocalServer(provider.apiEndpoint));
  const check = Symbol(providerId);
  newest.set(providerId, check);
  const isNewest = () =>
    newest.get(providerId) === check && findProvider(providerId)?.apiKey === provider.apiKey;
  const before = stateBefore(providerId);
  const state = await (canFetchModels(provider)
    ? loadModels(provider, before, isNewest, isUsers)
    : checkKey(provider, before, isUsers));
  if (!state || !isNewest()) return;
  newest.delete(providerId);
  setState(providerId, state);
  if (state.isOutage) tryAgainLater(providerId, () => void validateApiKey(providerId, false));
  else stopTrying(providerId);
  if (state.status === "valid") raise("apiKeyValid");
}

const settled = new Map<string, ApiKeyValidationState>();

/** The provider's last state other than "loading". */
function stateBefore(providerId: string): ApiKeyValidationState {
  const state = useGlobalStore.getState().apiKeyValidationStatus[providerId] ?? { status: "idle" };
  if (state.status !== "loading") settled.set(providerId, state);
  return settled.get(providerId) ?? state;
}

const showLoading = (providerId: string, before: ApiKeyValidationState): void =>
  setState(providerId, { status: "loading", ...(countsAsGood(before) ? { isOutage: true } : {}) });

/** Returns undefined when the state stays as it is. */
async function loadModels(
  provider: ModelProvider,
  before: ApiKeyValidationState,
  isNewest: () => boolean,
  isUsers: boolean,
): Promise<ApiKeyValidationState | undefined> {
  // A provider with listed models keeps its state during the check, so that the models stay usable.
  const showsLoading = provider.models.length === 0 || provider.id === "vantre";
  if (showsLoading) showLoading(provider.id, before);
  try {
    const result = await refreshProviderModels(provider, isUsers);
    if (!isNewest()) return undefined;
    if (!result?.discovered.length)
      return {
        status: "idle",
        severity: "info",
        message: i18n.t("settings:models.provider.hint.noModelsReturned"),
      };
    if (storeModelRefreshResults(new Map([[provider.id, result]]))) return { status: "valid" };
    return showsLoading ? { status: "idle" } : undefined;
  } catch (error) {
    logFailure(`Provider validation failed for provider ${provider.id}`, error);
    return verdictOf(error, before);
  }
}

async function checkKey(
  provider: ModelProvider,
  before: ApiKeyValidationState,
  isUsers: boolean,
): Promise<ApiKeyValidationState> {
  if (!provider.apiKey.trim()) return { status: "idle" };
  // The model picker offers the models of a "loading" provider. After a refusal, it may do so only if the
  // user asked for the check.
  if (isUsers || before.status !== "invalid") showLoading(provider.id, before);
  try {
    return verdictOf(await askForKeyCheck(provider), before);
  } catch (error) {
    logFailure(`API Key validation (listModels) failed for provider ${provider.id}`, error);
    return verdictOf(error, before);
  }
}

const logFailure = (what: string, error: unknown): void =>
  logger.info(LogCategory.RENDERER, `${what}: ${getErrorMessage(error)}`);
