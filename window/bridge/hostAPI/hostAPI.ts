/*
 * Reads the start values from the host and merges the groups of members into the one object that
 * the window uses to talk to it. The start values are fetched with synchronous calls, so they are
 * complete when readStartValues returns. The merged object shares one transport and one set of
 * channels among its groups.
 */
import type { Channels, Unsubscribe } from "../channels";
import { createIpc } from "../ipc";
import type { RawListener, Transport } from "../transport";
import { applicationMembers } from "./applicationMembers";
import { benchmarkMembers } from "./benchmarkMembers";
import { chatMembers, modelMembers } from "./chatMembers";
import { fileMembers } from "./fileMembers";
import { localMembers } from "./localMembers";
import { studioMembers } from "./studioMembers";
import { voiceMembers } from "./voiceMembers";

/** The host's data from when the window loaded, with defaults for missing values. */
export function readStartValues(transport: Transport) {
  // The default replaces only a missing answer as a whole. An object that lacks one of these
  // fields is used as it is.
  const initialStoreState = transport.sendSync("store:getInitialState-sync") ?? {
    providerApiKeys: {},
    apiKeyValidationStatus: {},
    customProviders: [],
  };
  const initialProviders = transport.sendSync("providers:get-sync") ?? undefined;
  const userSkillsDir = transport.sendSync("skill:get-user-dir-sync") ?? "";
  const commandsDir = transport.sendSync("commands:get-dir-sync") ?? "";
  const docs = transport.sendSync("selfdocs:get-index-sync");
  // Only the exact value true skips the onboarding; a missing answer counts as false.
  const skipOnboarding = transport.sendSync("onboarding:should-skip-sync") === true;
  return {
    initialStoreState,
    initialProviders,
    userSkillsDir,
    commandsDir,
    vantreDocsDir: docs?.dirPath ?? "",
    vantreDocsIndexContent: docs?.indexContent ?? "",
    skipOnboarding,
    offers: transport.sendSync("offers:get-sync") ?? undefined,
  };
}

export interface WindowFacts {
  isDictationWindow: boolean;
  isExecutorWindow: boolean;
}

/**
 * With equal names, the later entry wins, so the members written out below replace any of the same
 * name from the groups.
 */
export function createHostAPI(transport: Transport, channels: Channels, facts: WindowFacts) {
  return {
    ...applicationMembers(channels),
    ...benchmarkMembers(channels),
    ...chatMembers(channels),
    ...fileMembers(channels),
    ...localMembers(),
    ...modelMembers(channels, transport),
    ...studioMembers(channels),
    ...voiceMembers(channels, facts.isDictationWindow),
    ipc: createIpc(transport),
    send: (channel: string, ...args: unknown[]): void => transport.send(channel, ...args),
    // The returned function holds the same channel and listener that were registered, so callers
    // needn't keep them to unsubscribe.
    on: (channel: string, listener: RawListener): Unsubscribe => {
      transport.on(channel, listener);
      return () => transport.off(channel, listener);
    },
    removeListener: (channel: string, listener: RawListener): void => transport.off(channel, listener),
  };
}
