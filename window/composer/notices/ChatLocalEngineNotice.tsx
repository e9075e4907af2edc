import { localModelDirName, localModelLabel } from "../../catalogue";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { localizeHostText } from "../../i18n";
import { takeEngine, useLocalEngineStore } from "../../models";
import { useComposer } from "../chatInput/composerContext";
import { isWaitingForLocalEngine } from "../models/chatModels";
import { LocalEngineNotice } from "./LocalEngineNotice";

export function ChatLocalEngineNotice() {
  const { models } = useComposer();
  const { intendedPreset, unavailabilityReason } = models;
  const { engine } = useLocalEngineStore();
  if (!isWaitingForLocalEngine(models) || !intendedPreset || !unavailabilityReason) return null;
  const modelId = localModelDirName(intendedPreset);
  const hasCrashed = engine?.status === "crashed" && engine.modelId === modelId;
  const start = () => {
    if (modelId)
      takeEngine(async () => window.localLlmAPI?.install(modelId, true)).catch((error) => {
        logger.warn(
          LogCategory.RENDERER,
          "[local-llm] starting the engine from the composer failed: {}",
          getErrorMessage(error),
        );
      });
  };
  return (
    <LocalEngineNotice
      reason={unavailabilityReason}
      modelName={localModelLabel(intendedPreset)}
      crash={hasCrashed ? localizeHostText(engine.error ?? "") : undefined}
      onStart={start}
    />
  );
}
