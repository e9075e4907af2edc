/*
 * Keeps the local provider's model list in step with the engine. Engine events go to `follow`,
 * which registers a ready model and removes it once the engine has stopped or crashed. A second
 * subscription watches the providers and registers the model again if it disappears while the
 * engine is ready. Both paths share `registered`, `last` and `callsInFlight`, which prevent
 * duplicate registrations and loops.
 */
import { useEffect } from "react";
import type { LocalEngineState } from "../../../contract";
import { isManualModel } from "../../catalogue";
import { getErrorMessage, LogCategory, logger, useGlobalStore } from "../../core";
import { listModelsAt } from "../localServer/connectLocalServer";
import { disconnectLocalServer } from "../localServer/disconnectLocalServer";
import { findLocalEngineProvider } from "../localServer/findLocalEngineProvider";
import { isSameLocalEndpoint, normalizeLocalEndpoint } from "../localServer/localEndpoints";

/** Adds the engine's model to the local provider's list for as long as the engine serves it. */
export function useLocalEngineProviderRegistration(): void {
  useEffect(followServedModel, []);
}

function followServedModel(): (() => void) | undefined {
  if (!window.localLlmAPI) return undefined;
  let registered: { key: string; url: string } | undefined;
  let last: LocalEngineState | undefined;
  // Registering changes the providers itself, so the store listener stays quiet while a call is
  // running.
  let callsInFlight = 0;
  let hasEnded = false;

  async function register({ modelId, displayName, contextSize }: LocalEngineState, url: string) {
    // Combines address and model, so another model at the same address is registered anew.
    const key = `${normalizeLocalEndpoint(url)}|${modelId ?? ""}`;
    if (key === registered?.key) return;
    // Set before the wait, so that a repeated ready event meanwhile doesn't start a second call.
    registered = { key, url };
    callsInFlight++;
    const isListed = await listModelsAt(url, {
      displayName: displayName || modelId,
      contextSize,
    }).catch((error) =>
      logger.warn(
        LogCategory.RENDERER,
        "[local-llm] auto-registering the local engine failed: {}",
        getErrorMessage(error),
      ),
    );
    callsInFlight--;
    // Allows another attempt after a failure or an empty list, unless a newer registration has
    // replaced this one meanwhile.
    if (!isListed && registered?.key === key) registered = undefined;
  }

  function follow(engine: LocalEngineState): void {
    if (hasEnded) return;
    // Must come before the removal below: that changes the providers, and the store listener would
    // register the model again if it still saw a ready engine.
    last = engine;
    const { status, baseUrl } = engine;
    if (status === "ready" && baseUrl) return void register(engine, baseUrl);
    // Starting, stopping and restarting leave the model listed, so a short restart doesn't take it
    // out of the picker.
    if (!registered || (status !== "stopped" && status !== "crashed")) return;
    // Uses the remembered address, since a stopped engine may report none.
    const { url } = registered;
    registered = undefined;
    const { removed } = disconnectLocalServer(url);
    if (removed > 0)
      logger.info(
        LogCategory.RENDERER,
        "[local-llm] engine {}: took {} served model(s) out of the picker",
        status,
        removed,
      );
  }

  const stopEngine = window.localLlmAPI.onEngineState(follow);
  const stopStore = useGlobalStore.subscribe(({ providers }, before) => {
    if (providers === before.providers || last?.status !== "ready" || callsInFlight > 0) return;
    const { baseUrl } = last;
    // Models that the user has added don't count, even at the engine's address.
    const isListed = findLocalEngineProvider(providers)?.models.some(
      (model) => !isManualModel(model) && isSameLocalEndpoint(model.apiEndpoint, baseUrl),
    );
    if (isListed || !baseUrl) return;
    logger.info(
      LogCategory.RENDERER,
      "[local-llm] served model missing from the picker while the engine is ready — re-registering",
    );
    // Otherwise `register` would find the same key and return without doing anything.
    registered = undefined;
    follow(last);
  });
  return () => {
    hasEnded = true;
    stopStore();
    stopEngine();
  };
}
