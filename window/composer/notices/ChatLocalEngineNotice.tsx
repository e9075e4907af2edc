import { localModelDirName, localModelLabel } from "../../catalogue";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { takeEngine } from "../../models";
import { useComposer } from "../chatInput/composerContext";
import { isWaitingForLocalEngine } from "../models/chatModels";
import { LocalEngineNotice } from "./LocalEngineNotice";

export function ChatLocalEngineNotice() {
  const { models } = useComposer();
  const { intendedPreset, unavailabilityReason } = models;
  if (!isWaitingForLocalEngine(models) || !intendedPreset || !unavailabilityReason) return null;
  const start = () => {
    const modelId = localModelDirName(intendedPreset);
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
      onStart={start}
    />
  );
}
