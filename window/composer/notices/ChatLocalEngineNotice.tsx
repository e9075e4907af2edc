import { localModelDirName, localModelLabel } from "../../catalogue";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { localizeHostText } from "../../i18n";
import { takeEngine, useLocalEngineStore } from "../../models";
import { useComposer } from "../chatInput/composerContext";
import { isWaitingForLocalEngine } from "../models/chatModels";
import { LocalEngineNotice } from "./LocalEngineNotice";
import { UninstalledModelNotice } from "./UninstalledModelNotice";

type EngineAPI = NonNullable<typeof window.localLlmAPI>;

const take = (start: (api: EngineAPI) => Promise<unknown>) =>
  takeEngine(async () => window.localLlmAPI && start(window.localLlmAPI)).catch((error) => {
    logger.warn(
      LogCategory.RENDERER,
      "[local-llm] starting the engine from the composer failed: {}",
      getErrorMessage(error),
    );
  });

export function ChatLocalEngineNotice() {
  const { models } = useComposer();
  const { intendedPreset, unavailabilityReason } = models;
  const { engine, catalog } = useLocalEngineStore();
  const modelId = localModelDirName(intendedPreset);
  if (!isWaitingForLocalEngine(models) || !intendedPreset || !unavailabilityReason || !modelId) return null;
  const modelName = localModelLabel(intendedPreset);
  if (unavailabilityReason === "local_model_uninstalled")
    return (
      <UninstalledModelNotice
        modelId={modelId}
        modelName={modelName}
        bytes={catalog[modelId]?.totalBytes}
        onInstall={() => take((api) => api.install(modelId, true))}
      />
    );
  const hasCrashed = engine?.status === "crashed" && engine.modelId === modelId;
  return (
    <LocalEngineNotice
      reason={unavailabilityReason}
      modelName={modelName}
      crash={hasCrashed ? localizeHostText(engine.error ?? "") : undefined}
      onStart={() => take((api) => api.start(modelId, true))}
    />
  );
}
