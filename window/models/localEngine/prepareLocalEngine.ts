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

/** The requested model belongs to the local engine, which doesn't serve it now. */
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

/** The user's own model server can serve the engine's files too. It doesn't need the engine for that. */
function isOnUsersServer({ model }: ModelPreset): boolean {
  const provider = findLocalEngineProvider(useGlobalStore.getState().providers);
  return (provider?.models ?? []).some(
    ({ name, apiEndpoint }) => name === model && isSameLocalServer(apiEndpoint, provider?.apiEndpoint),
  );
}

/** Throws when a model of the local engine is requested that the engine doesn't serve. */
export function assertLocalEngineReady(
  preset: ModelPreset | null | undefined,
  engine: LocalEngineState | null = useLocalEngineStore.getState().engine,
): void {
  const modelId = localModelDirName(preset);
  if (!preset || !modelId || !engine || isOnUsersServer(preset)) return;
  const status = engine.modelId === modelId ? engine.status : "stopped";
  // The host waits for an engine that restarts.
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
  // Other code recognises both errors by how their messages begin.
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

/** Stops the engine's background work, so that a request to this machine runs first. */
function yieldLocalEngine({ provider, apiEndpoint }: ModelPreset): void {
  if (provider === LOCAL_PROVIDER.name || isLocalEndpoint(apiEndpoint)) window.localLlmAPI?.yieldEngine();
}

/** Runs before every request to a model. */
export function prepareLocalEngine(preset: ModelPreset): void {
  assertLocalEngineReady(preset);
  yieldLocalEngine(preset);
}
