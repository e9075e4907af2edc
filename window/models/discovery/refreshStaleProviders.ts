/*
 * Contacts the providers that aren't predefined, either all of them for a check or only those with
 * an old model list at start. Both ways go through `validateApiKey` and return without waiting for
 * it. The start works off one shared queue with a few workers.
 */
import type { ModelProvider } from "../../../contract";
import { canFetchModels } from "../../catalogue";
import { LogCategory, logger, useGlobalStore } from "../../core";
import { validateApiKey } from "../keys/typedKeys";

const STALE_AFTER_MS = 24 * 60 * 60 * 1000;
const AT_ONCE = 3;

const isOwn = (provider: ModelProvider): boolean =>
  !provider.isPredefined && provider.id !== "vantre" && canFetchModels(provider);

/**
 * A list that was never refreshed gives NaN, and no comparison with NaN is true, so the negated
 * test makes it stale.
 */
const isStale = (provider: ModelProvider, now: number): boolean =>
  isOwn(provider) && !(now - (provider.modelsRefreshedAt ?? Number.NaN) < STALE_AFTER_MS);

/** Asks the user's own servers whether they still answer. */
export function checkOwnProviders(): void {
  for (const { id } of useGlobalStore.getState().providers.filter(isOwn)) void validateApiKey(id, false);
}

/**
 * Set before the search for stale lists, so a start that finds none also uses up the single run.
 */
let hasBegun = false;

/** Reloads the model lists of the user's own providers, once for each window and in the background. */
export function startBootModelRefresh(now = Date.now()): void {
  if (hasBegun) return;
  hasBegun = true;
  const stale = useGlobalStore.getState().providers.filter((provider) => isStale(provider, now));
  if (stale.length === 0) return;
  logger.info(
    LogCategory.RENDERER,
    `[ModelRefresh] Boot refresh for ${stale.length} stale custom provider(s)`,
  );
  const work = async (): Promise<void> => {
    // `shift` takes a provider out before the wait begins, so no two workers get the same one.
    // Surplus workers find the queue empty and end at once.
    for (let next = stale.shift(); next; next = stale.shift()) await validateApiKey(next.id, false);
  };
  for (let worker = 0; worker < AT_ONCE; worker++) void work();
}
