import type { ModelProvider } from "../../../contract";
import { canFetchModels } from "../../catalogue";
import { getErrorMessage, LogCategory, logger, useGlobalStore } from "../../core";
import { type ModelRefreshResults, storeModelRefreshResults } from "./applyModelRefreshResults";
import { type ModelRefreshResult, refreshProviderModels } from "./refreshProviderModels";

const STALE_AFTER_MS = 24 * 60 * 60 * 1000;
const AT_ONCE = 3;

const isStale = (provider: ModelProvider, now: number): boolean =>
  !provider.isPredefined &&
  provider.id !== "vantre" &&
  canFetchModels(provider) &&
  !(now - (provider.modelsRefreshedAt ?? Number.NaN) < STALE_AFTER_MS);

let hasBegun = false;

/** Lists the models of the user's own providers anew, once for each window and in the background. */
export function startBootModelRefresh(now = Date.now()): void {
  if (hasBegun) return;
  hasBegun = true;
  const stale = useGlobalStore.getState().providers.filter((provider) => isStale(provider, now));
  if (stale.length === 0) return;
  logger.info(
    LogCategory.RENDERER,
    `[ModelRefresh] Boot refresh for ${stale.length} stale custom provider(s)`,
  );
  void refreshAll(stale).then((results) => results.size > 0 && storeModelRefreshResults(results));
}

async function refreshAll(providers: readonly ModelProvider[]): Promise<ModelRefreshResults> {
  const results = new Map<string, ModelRefreshResult>();
  const left = [...providers];
  const work = async (): Promise<void> => {
    for (let provider = left.shift(); provider; provider = left.shift()) {
      try {
        const result = await refreshProviderModels(provider);
        if (result) results.set(provider.id, result);
      } catch (error) {
        logger.info(
          LogCategory.RENDERER,
          `[ModelRefresh] Boot refresh failed for "${provider.name}" (${provider.id}): ${getErrorMessage(error)}`,
        );
      }
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, work));
  return results;
}
