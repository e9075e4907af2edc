/*
 * Chooses the notice for a chat whose intended model waits for the local engine. The reason in the
 * chat's models decides: a removed model gets the notice that offers to install it again, and a
 * stopped or starting engine gets the one with the start button. Both get their install or start
 * action from here, wrapped in startModel.
 */
import { localModelDirName, localModelLabel } from "../../catalogue";
import { localizeHostText } from "../../i18n";
import { startModel, useLocalEngineStore } from "../../models";
import { useComposer } from "../chatInput/composerContext";
import { isWaitingForLocalEngine } from "../models/chatModels";
import { LocalEngineNotice } from "./LocalEngineNotice";
import { UninstalledModelNotice } from "./UninstalledModelNotice";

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
        // The result is dropped, since this notice shows a failed install itself.
        onInstall={() => startModel((api) => api.install(modelId, true).then(() => undefined))}
      />
    );
  // The engine's state names one model. A crash counts here only if that is this chat's model;
  // otherwise the notice just shows the engine as stopped or starting.
  const hasCrashed = engine?.status === "crashed" && engine.modelId === modelId;
  return (
    <LocalEngineNotice
      reason={unavailabilityReason}
      modelName={modelName}
      crash={hasCrashed ? localizeHostText(engine.error ?? "") : undefined}
      onStart={() => startModel((api) => api.start(modelId, true))}
    />
  );
}
