import { chatStore, streamRegistry } from "../../chat";
import { keepQueuedMessages, usePromptSuggestionStore } from "../../composer";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { useTaskRegistryStore } from "../../edits";
import { registerAgents } from "../../engine";
import { useNotificationQueueStore } from "../../notices";
import { followAgents } from "../../transcript";
import { followEditorRequests, followProjectFiles, markBackgroundChats } from "../../workspace";
import { NotificationDispatcher } from "../notifications/NotificationDispatcher";
import { noteModelCompatibility } from "./noteModelCompatibility";
import { repairProjectStorageKeys } from "./repairProjectStorageKeys";

const notificationDispatcher = new NotificationDispatcher();

/**
 * What the stores follow for as long as the window is open. The queue's listener comes before the dispatcher,
 * which counts on what the queue has heard.
 */
const STEPS: { begin: () => void; failure: string; level?: "warn" }[] = [
  {
    begin: () => void repairProjectStorageKeys(),
    failure: "[initStores] Failed to migrate project storage keys",
  },
  {
    begin: markBackgroundChats,
    failure: "[initStores] Failed to register background chat status",
  },
  { begin: followProjectFiles, failure: "[initStores] Failed to follow the project's files" },
  { begin: followEditorRequests, failure: "[initStores] Failed to follow the editor's files" },
  { begin: registerAgents, failure: "[initStores] Failed to register agents" },
  {
    begin: () => void useTaskRegistryStore.getState().initListener(),
    failure: "[initStores] Failed to init task registry listener",
  },
  {
    begin: () => void useNotificationQueueStore.getState().initListener(),
    failure: "[initStores] Failed to init notification queue listener",
  },
  {
    begin: () => void notificationDispatcher.start(),
    failure: "[initStores] Failed to start notification dispatcher",
  },
  {
    begin: () => void window.shortcutsAPI.onUpdated(usePromptSuggestionStore.getState().applyUpdate),
    failure: "[initStores] Failed to follow the suggested prompts",
  },
  {
    begin: () => window.addEventListener("pagehide", keepQueuedMessages),
    failure: "[initStores] Failed to watch over the queued messages",
  },
  { begin: followAgents, failure: "[initStores] Failed to follow the agents' requests" },
  {
    begin: forgetEndedStreams,
    failure: "initStores: failed to register streamRegistry cleanup listener",
    level: "warn",
  },
  {
    begin: () => void window.hostAPI.onLLMResponse((_event, response) => noteModelCompatibility(response)),
    failure: "initStores: failed to register model-compatibility listener",
    level: "warn",
  },
];

/** One step's failure is not the next one's. */
export function initStores(): void {
  for (const { begin, failure, level = "error" } of STEPS) {
    try {
      begin();
    } catch (error) {
      logger[level](LogCategory.CHAT, `${failure}: {}`, getErrorMessage(error));
    }
  }
}

function forgetEndedStreams(): void {
  streamRegistry.onEvent(({ type, entry }) => {
    if (type === "removed") chatStore.getState()._streamJobIndex.delete(entry.requestId);
  });
}
