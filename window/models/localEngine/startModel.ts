import type { LocalInstallProgress } from "../../../contract";
import { getHostErrorMessage } from "../../core";
import { useNotificationQueueStore } from "../../notices";
import { useLocalEngineStore } from "./localEngineStore";
import { takeEngine } from "./takeEngine";

type EngineAPI = NonNullable<typeof window.localLlmAPI>;

/**
 * Starts a model from the composer. If that fails, a notice says why, except for a crash, which the composer
 * shows.
 */
export const startModel = (
  start: (api: EngineAPI) => Promise<LocalInstallProgress | undefined>,
): Promise<void> =>
  takeEngine(async () => {
    const last = window.localLlmAPI && (await start(window.localLlmAPI));
    const { engine } = useLocalEngineStore.getState();
    const hasCrashed = engine?.status === "crashed" && engine.modelId === last?.modelId;
    if (last?.phase === "failed" && !hasCrashed) throw new Error(last.error);
  }).catch((error) => useNotificationQueueStore.getState().showTransientError(getHostErrorMessage(error)));
