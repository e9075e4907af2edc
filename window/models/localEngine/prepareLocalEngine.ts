import { hostText, isLocalEndpoint, type LocalEngineState, type ModelPreset } from "../../../contract";
import {
  LOCAL_PROVIDER,
  localEngineUnavailabilityReason,
  localModelDirName,
  localModelLabel,
} from "../../catalogue";
import { useGlobalStore } from "../../core";
import { findLocalEngineProvider } from "../localServer/findLocalEngineProvider";
import { isSameLocalServer } from "../localServer/localEndpoints";
import { useLocalEngineStore } from "./localEngineStore";

/** A request for an installed model whose engine doesn't serve it. */
class LocalEngineUnavailableError extends Error {
  override name = "LocalEngineUnavailableError";

  constructor(
    readonly code: "LOCAL_ENGINE_STARTING" | "LOCAL_ENGINE_DOWN",
    readonly managedModelId: string,
    message: string,
  ) {
    super(message);
  }
}

/** The user's own server may serve a file of the engine's folder. */
function isOnUsersServer({ model }: ModelPreset): boolean {
  const provider = findLocalEngineProvider(useGlobalStore.getState().providers);
  return (provider?.models ?? []).some(
    ({ name, apiEndpoint }) => name === model && isSameLocalServer(apiEndpoint, provider?.apiEndpoint),
  );
}

/** Throws when the engine is known to serve another model, or none. */
export function assertLocalEngineReady(
  preset: ModelPreset | null | undefined,
  engine: LocalEngineState | null = useLocalEngineStore.getState().engine,
): void {
  const modelId = localModelDirName(preset);
  if (!preset || !modelId || !engine || isOnUsersServer(preset)) return;
  const status = engine.modelId === modelId ? engine.status : "stopped";
  // The host waits for an engine that comes back.
  if (status === "ready" || status === "restarting") return;
  const label = localModelLabel(preset);
  if (status === "crashed")
    throw new LocalEngineUnavailableError(
      "LOCAL_ENGINE_DOWN",
      modelId,
      hostText("engineGone", { model: label, reason: engine.error ?? "" }),
    );
  const { installed } = useLocalEngineStore.getState();
  if (localEngineUnavailabilityReason(modelId, { installed }) === "local_model_uninstalled")
    throw new LocalEngineUnavailableError(
      "LOCAL_ENGINE_DOWN",
      modelId,
      hostText("modelUninstalled", { model: label }),
    );
  // Both messages are known by how they begin.
  if (status === "starting")
    throw new LocalEngineUnavailableError(
      "LOCAL_ENGINE_STARTING",
      modelId,
      `[local-engine-starting] ${label}'s local engine is still starting. Try again in a moment.`,
    );
  throw new LocalEngineUnavailableError(
    "LOCAL_ENGINE_DOWN",
    modelId,
    `[local-engine-down] ${label}'s local engine is stopped. Start it from the composer or Settings → Models.`,
  );
}

/** Has the engine drop what it does on its own account, so that a request to this machine goes first. */
function yieldLocalEngine({ provider, apiEndpoint }: ModelPreset): void {
  if (provider === LOCAL_PROVIDER.name || isLocalEndpoint(apiEndpoint)) window.localLlmAPI?.yieldEngine();
}

/** Comes before every request to a model. */
export function prepareLocalEngine(preset: ModelPreset): void {
  assertLocalEngineReady(preset);
  yieldLocalEngine(preset);
}
