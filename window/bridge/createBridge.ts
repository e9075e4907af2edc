/*
 * Assembles everything the window gets from the host out of one transport. The channel helpers are
 * created first, and the API groups are built on them. Start values and the profile are read while
 * the bridge is being built, and each `listen` or `raise` call attaches its part to the same
 * transport before the result is returned.
 */
import { createChannels } from "./channels";
import { createHostAPI, readStartValues, type WindowFacts } from "./hostAPI/hostAPI";
import { raiseOwnEvents } from "./ownEvents";
import {
  createAppsAPI,
  createAuthAPI,
  createBgcmdAPI,
  createHooksAPI,
  createLocalLlmAPI,
  createMcpAPI,
  createMemoryAPI,
  createNotificationAPI,
  createProfileAPI,
  createRemoteAccessAPI,
  createRoutinesAPI,
  createShortcutsAPI,
  createStoreAPI,
  createTerminalAPI,
  createTtsAPI,
  createWorkflowAPI,
} from "./serviceAPIs";
import { createStorageMigration } from "./storageMigration";
import type { Transport } from "./transport";
import { createUnsavedFiles } from "./unsavedFiles";
import { raiseTerminalKill, raiseWindowEvents } from "./windowEvents";

/** Creates all objects through which the window reaches the host. */
export function createBridge(transport: Transport, facts: WindowFacts) {
  const channels = createChannels(transport);
  const startValues = readStartValues(transport);
  const migration = createStorageMigration(transport);
  const unsavedFiles = createUnsavedFiles();
  // Later entries win: a start value or unsaved-files member replaces a member of the same name
  // from `createHostAPI`.
  const hostAPI = {
    ...createHostAPI(transport, channels, facts),
    ...startValues,
    ...unsavedFiles.members,
    onMigrationCompleted: migration.onMigrationCompleted,
  };
  // Read synchronously, so the value is there as soon as `createBridge` returns.
  const vantreDataProfile = transport.sendSync("data-profile:get-sync");
  const terminalAPI = createTerminalAPI(channels);
  raiseTerminalKill(transport);
  migration.listen();
  // Spread into the result below, so each key becomes a top-level member of the bridge.
  const services = {
    storeAPI: createStoreAPI(channels),
    routinesAPI: createRoutinesAPI(channels, facts.isExecutorWindow),
    appsAPI: createAppsAPI(channels),
    hooksAPI: createHooksAPI(channels),
    remoteAccessAPI: createRemoteAccessAPI(channels),
    shortcutsAPI: createShortcutsAPI(channels),
    memoryAPI: createMemoryAPI(channels),
    bgcmdAPI: createBgcmdAPI(channels),
    workflowAPI: createWorkflowAPI(channels),
    notificationAPI: createNotificationAPI(channels),
    authAPI: createAuthAPI(channels),
    ttsAPI: createTtsAPI(channels),
    profileAPI: createProfileAPI(channels),
    mcpAPI: createMcpAPI(channels, transport),
  };
  unsavedFiles.listen(transport);
  raiseWindowEvents(transport);
  raiseOwnEvents(transport);
  return { hostAPI, vantreDataProfile, terminalAPI, ...services };
}

/**
 * Derived from the function, so a service added above appears in the type by itself.
 */
export type Bridge = ReturnType<typeof createBridge>;
export type LocalLlmAPI = ReturnType<typeof createLocalLlmAPI>;
/**
 * `createBridge` doesn't call this one, so its API isn't part of the returned object.
 */
export { createLocalLlmAPI };
