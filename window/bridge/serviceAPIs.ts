/*
 * Builds the objects through which the window's code talks to the host, one for each subject, such
 * as terminals, stored settings, routines or MCP servers. The functions take helpers from a
 * `Channels` object and bind them to fixed channel names: a call passes its arguments to its
 * channel, and a listener is attached to the events of its channel. Some methods do more: they
 * pack arguments into an object, check them before anything is sent, or turn a failure answer into
 * an exception. The objects keep no data from the host, only bound helpers and facts given at
 * creation. Renaming a channel here also needs the same change in the host.
 */
import type { AuthResult, LocalEngineState, McpOwnScope, TerminalOptions } from "../../contract";
import { guarded } from "./blankGuard";
import { type Channels, payloadOnly } from "./channels";
import type { Transport } from "./transport";

/** The objects beside `window.hostAPI`, such as `window.terminalAPI`. */

export function createTerminalAPI({ request, message, byListener }: Channels) {
  // Created once, so that `onData` and `removeOnData` belong to the same object and a listener is
  // removed from where it was added. The same holds for `exit`.
  const data = byListener("terminal:data", payloadOnly<"terminal:data">());
  const exit = byListener("terminal:exit", payloadOnly<"terminal:exit">());
  return {
    // The wrapper only names and types the parameters. They reach the channel unchanged and in
    // this order, whereas the messages below pack theirs into one object.
    create: (shell: string, args: string[], options: TerminalOptions) =>
      request("terminal:create")(shell, args, options),
    checkSafety: request("terminal:check-safety"),
    readerOf: request("terminal:reader"),
    // The text travels under the key `data`: `write(3, "ls")` sends `{ id: 3, data: "ls" }`.
    write: (id: number, text: string) => message("terminal:write")({ id, data: text }),
    // Columns come before rows, so `resize(3, 80, 24)` sends `{ id: 3, cols: 80, rows: 24 }`. All
    // three are numbers, so the type checker doesn't notice a swapped pair.
    resize: (id: number, cols: number, rows: number) => message("terminal:resize")({ id, cols, rows }),
    dispose: (id: number) => message("terminal:dispose")({ id }),
    // Both parameters are numbers here too: the terminal's id comes first, then the count.
    ack: (id: number, chars: number) => message("terminal:ack")({ id, chars }),
    onData: data.add,
    removeOnData: data.remove,
    onExit: exit.add,
    removeOnExit: exit.remove,
    detectProfiles: request("terminal:detect-profiles"),
    listTerminals: request("terminal:list"),
    closeMissingProjects: request("terminal:close-missing-projects"),
  };
}

/**
 * Besides the `store:` channels, this object covers those of `auto-commit:` and `app-behavior:`,
 * so a search by channel prefix doesn't find all of its members.
 */
export function createStoreAPI({ request, byListener }: Channels) {
  // One object supplies both `onStoreChange` and `removeStoreChangeListener`. To remove a
  // listener, callers need to keep the function that they added.
  const changes = byListener("store:changed", payloadOnly<"store:changed">());
  return {
    get: request("store:get"),
    set: request("store:set"),
    merge: request("store:merge"),
    delete: request("store:delete"),
    getAll: request("store:getAll"),
    getMigrationVersion: request("store:getMigrationVersion"),
    getPath: request("store:getPath"),
    onStoreChange: changes.add,
    removeStoreChangeListener: changes.remove,
    setApiKey: request("store:setApiKey"),
    deleteApiKey: request("store:deleteApiKey"),
    beginKeysAnew: request("store:beginKeysAnew"),
    hasApiKey: request("store:hasApiKey"),
    getAllApiKeys: request("store:getAllApiKeys"),
    setServiceApiKey: request("store:setServiceApiKey"),
    deleteServiceApiKey: request("store:deleteServiceApiKey"),
    hasServiceApiKey: request("store:hasServiceApiKey"),
    setAutoCommitEnabled: request("auto-commit:set-enabled"),
    getAutoCommitEnabled: request("auto-commit:get-enabled"),
    getAppBehavior: request("app-behavior:get"),
    setStartOnBoot: request("app-behavior:set-start-on-boot"),
    setMinimizeToTray: request("app-behavior:set-minimize-to-tray"),
  };
}

/**
 * `isExecutorWindow` is copied into the result as a plain value, so it's fixed once the object
 * exists. It doesn't restrict anything here: every window gets the same methods, including
 * `signalExecutorReady` and `reportRun`, and callers have to look at the flag themselves.
 */
export function createRoutinesAPI({ request, message, subscription }: Channels, isExecutorWindow: boolean) {
  return {
    isExecutorWindow,
    list: request("routines:list"),
    get: request("routines:get"),
    create: request("routines:create"),
    update: request("routines:update"),
    delete: request("routines:delete"),
    setEnabled: request("routines:setEnabled"),
    runNow: request("routines:runNow"),
    stopRun: request("routines:stopRun"),
    listRuns: request("routines:listRuns"),
    countRunsSince: request("routines:countRunsSince"),
    runDigest: request("routines:runDigest"),
    listTriggers: request("routines:listTriggers"),
    getRunArtifacts: request("routines:getRunArtifacts"),
    previewRuns: request("routines:previewRuns"),
    validateCron: request("routines:validateCron"),
    listBranches: request("routines:listBranches"),
    reportRun: request("routines:reportRun"),
    signalExecutorReady: message("routines:executorReady"),
    onRoutineDue: subscription("routines:due"),
    onRoutineStop: subscription("routines:stop"),
    onNotify: subscription("routines:notify"),
    onRunFinished: subscription("routines:run-finished"),
    onChanged: subscription("routines:changed"),
  };
}

/**
 * Three kinds of subscription are mixed here, and they differ in what a listener is called with,
 * so they aren't interchangeable. For `onWindowFocus`, the projection returns an empty list: its
 * listeners get no arguments, whatever the event carries.
 */
export function createAppsAPI({ request, subscription, rawSubscription, projected }: Channels) {
  return {
    list: request("apps:list"),
    pickVtr: request("apps:pickVtr"),
    previewVtr: request("apps:previewVtr"),
    installVtr: request("apps:installVtr"),
    updateFromVtr: request("apps:updateFromVtr"),
    setEnabled: request("apps:setEnabled"),
    uninstall: request("apps:uninstall"),
    restoreApp: request("apps:restoreApp"),
    resolveUrl: request("apps:resolveUrl"),
    health: request("apps:health"),
    releaseServer: request("apps:releaseServer"),
    onChanged: rawSubscription("apps:changed"),
    onNotify: subscription("apps:notify"),
    onOpen: subscription("apps:open"),
    onWindowFocus: projected("apps:window-focus", () => []),
  };
}

export const createHooksAPI = ({ request }: Channels) => ({
  run: request("hooks:run"),
  test: request("hooks:test"),
  getProjectHooks: request("hooks:get-project"),
  setProjectHooks: request("hooks:set-project"),
});

export const createRemoteAccessAPI = ({ request, subscription }: Channels) => ({
  getStatus: request("remote-access:get-status"),
  setEnabled: request("remote-access:set-enabled"),
  onStatusChange: subscription("remote-access:status-changed"),
});

/**
 * Method and channel names don't always correspond: `consumeForProject` calls
 * `shortcuts:consume-slot`. Look up the channel here before searching for its handler.
 */
export const createShortcutsAPI = ({ request, subscription }: Channels) => ({
  getForProject: request("shortcuts:get-project"),
  refreshForProject: request("shortcuts:refresh-project"),
  consumeForProject: request("shortcuts:consume-slot"),
  onUpdated: subscription("shortcuts:updated"),
});

/**
 * The start of the page calls this function directly with channels made from the plain transport,
 * while the other objects go through `createBridge` with a wrapped one. Changes to those wrappers
 * therefore don't affect these calls.
 */
export function createLocalLlmAPI({ request, message, subscription }: Channels) {
  // Bound once and used again by every call of `onEngineState`, which adds the request for the
  // current state.
  const engineState = subscription("local-llm:engine-state");
  return {
    getState: request("local-llm:get-state"),
    getProfile: request("local-llm:get-profile"),
    getCatalog: request("local-llm:get-catalog"),
    getWorkingChats: request("local-llm:working-chats"),
    // A missing model id is sent as null, so `install()` passes null and undefined. `??` replaces
    // only null and undefined, so an empty string would be passed on as it is. `isAgreed` gets no
    // default, which lets the host tell a missing answer from false.
    install: (modelId?: string | null, isAgreed?: boolean) =>
      request("local-llm:install")(modelId ?? null, isAgreed),
    start: request("local-llm:start"),
    cancel: request("local-llm:cancel"),
    uninstall: request("local-llm:uninstall"),
    stopEngine: request("local-llm:stop-engine"),
    rewarm: request("local-llm:rewarm"),
    setWarmPrompt: request("local-llm:set-warm-prompt"),
    yieldEngine: message("local-llm:yield-engine"),
    onProgress: subscription("local-llm:progress"),
    /** calls the listener with the current state first, then on every change */
    onEngineState: (listener: (state: LocalEngineState) => void) => {
      // The answer arrives later, while the subscription below is made in the same run, so a
      // change that happens in between isn't missed. If the request fails, the error is dropped
      // and the listener just hears later changes. The empty handler covers only the request: an
      // error thrown by the listener itself still shows up as an unhandled rejection.
      request("local-llm:get-engine-state")().then(listener, () => {});
      return engineState(listener);
    },
    onPrewarmState: subscription("local-llm:prewarm-state"),
  };
}

export const createMemoryAPI = ({ request }: Channels) => ({
  getReminderState: request("memory:getReminderState"),
  list: request("memory:list"),
  forget: request("memory:forget"),
  edit: request("memory:edit"),
});

/**
 * The nested `builder` object has channels with a prefix of its own, `builder:`, although it's
 * reached through this object.
 */
export const createBgcmdAPI = ({ request, subscription }: Channels) => ({
  runOnce: request("bgcmd:runOnce"),
  runStreaming: request("bgcmd:runStreaming"),
  kill: request("bgcmd:kill"),
  onData: subscription("bgcmd:data"),
  onExit: subscription("bgcmd:exit"),
  builder: {
    getStatus: request("builder:getStatus"),
    getBenchmarkDir: request("builder:getBenchmarkDir"),
    isDockerAvailable: request("builder:isDockerAvailable"),
    isDockerRunning: request("builder:isDockerRunning"),
    getEmbeddedAssets: request("builder:getEmbeddedAssets"),
  },
});

export const createWorkflowAPI = ({ request }: Channels) => ({ cancelled: request("workflow:cancelled") });

/**
 * The queue itself isn't kept here: even `peek` and `count` are requests, so their results have to
 * be awaited and may be outdated once they arrive.
 */
export const createNotificationAPI = ({ request, subscription }: Channels) => ({
  enqueue: request("notification:enqueue"),
  drain: request("notification:drain"),
  peek: request("notification:peek"),
  count: request("notification:count"),
  clearSession: request("notification:clear-session"),
  onEnqueued: subscription("notification:enqueued"),
  onDrained: subscription("notification:drained"),
});

/**
 * Failures of `loginWithCredentials` are turned into exceptions here. The other methods hand on
 * the result of their request unchanged, so their callers have to examine it themselves.
 */
export function createAuthAPI({ request }: Channels) {
  // Kept in a variable so that the wrapper below can take the type of its parameter from it. It
  // isn't the `login` member of the result, which uses the channel `auth:login`.
  const login = request("auth:loginWithCredentials");
  return {
    check: request("auth:check"),
    login: request("auth:login"),
    // Resolves for a successful sign-in and also when the address still needs verification, so
    // callers have to tell these two apart. A refused sign-in rejects.
    loginWithCredentials: async (
      credentials: Parameters<typeof login>[0],
    ): Promise<AuthResult | { needsVerification: true; email: string }> => {
      // If the request itself fails, for example because the connection is lost, its own error
      // passes through without the changes made below.
      const answer = await login(credentials);
      // Only an answer with `ok: false` goes on to the throw. `{ needsVerification: true, email }`
      // has no `ok` and is returned, as is an answer with `ok: true`. The test for an empty answer
      // has to come first, since `in` throws on null or undefined.
      if (!answer || !("ok" in answer) || answer.ok !== false)
        return answer as AuthResult | { needsVerification: true; email: string };
      // The fallback to an empty object keeps the destructuring from throwing when the answer has
      // no `error`.
      const { code, message } = answer.error ?? {};
      // An empty message is replaced as well, hence `||` instead of `??`. The error gets a `code`
      // property only if there is one: `{ code: "X", message: "" }` gives an error "Sign-in
      // failed" with code "X", while a missing `error` gives the same text without a code.
      throw Object.assign(new Error(message || "Sign-in failed"), code ? { code } : {});
    },
    signUp: request("auth:signUp"),
    forgotPassword: request("auth:forgotPassword"),
    resendVerification: request("auth:resendVerification"),
    cancel: request("auth:cancel"),
    signOut: request("auth:signOut"),
    setSignInSkipped: request("auth:setSignInSkipped"),
    listAccounts: request("auth:listAccounts"),
    switchAccount: request("auth:switchAccount"),
    removeAccount: request("auth:removeAccount"),
    refreshBilling: request("auth:refreshBilling"),
    openBillingPortal: request("auth:openBillingPortal"),
    getProviders: request("auth:getProviders"),
    getVantreApiKey: request("auth:getVantreApiKey"),
  };
}

export const createTtsAPI = ({ request, subscription }: Channels) => ({
  speak: request("tts:speak"),
  cancel: request("tts:cancel"),
  onAudioChunk: subscription("tts:audio-chunk"),
  onAudioDone: subscription("tts:audio-done"),
  onSessionReady: subscription("tts:session-ready"),
  onError: subscription("tts:error"),
});

/**
 * Two spellings meet under the prefix `profile:`. The channels for realtime onboarding are written
 * with hyphens, such as `profile:realtime-onboarding-end`, while others use camel case, such as
 * `profile:getWorkStyle`. A channel name therefore can't be derived from its method name by one
 * rule.
 */
export const createProfileAPI = ({ request, subscription }: Channels) => ({
  getCardInputs: request("profile:getCardInputs"),
  clear: request("profile:clear"),
  deleteDatabase: request("profile:deleteDatabase"),
  forgetAllFacts: request("profile:forgetAllFacts"),
  clearOnboardingFacts: request("profile:clearOnboardingFacts"),
  getFactsByKey: request("profile:getFactsByKey"),
  runProbe: request("profile:runProbe"),
  describeProbe: request("profile:describeProbe"),
  onForgotten: subscription("profile:forgotten"),
  setupWorkspace: request("profile:setupWorkspace"),
  getWorkStyle: request("profile:getWorkStyle"),
  setWorkStyleAxis: request("profile:setWorkStyleAxis"),
  clearWorkStyleScope: request("profile:clearWorkStyleScope"),
  skipLane: request("profile:skipLane"),
  pauseLane: request("profile:pauseLane"),
  resumeLane: request("profile:resumeLane"),
  onProbeProgress: subscription("profile:probeProgress"),
  realtimeOnboardingStart: request("profile:realtime-onboarding-start"),
  realtimeOnboardingAppendAudio: request("profile:realtime-onboarding-append-audio"),
  realtimeOnboardingInjectStatus: request("profile:realtime-onboarding-inject-status"),
  realtimeOnboardingForceCommit: request("profile:realtime-onboarding-force-commit"),
  realtimeOnboardingCancelResponse: request("profile:realtime-onboarding-cancel-response"),
  realtimeOnboardingClearProbeFacts: request("profile:realtime-onboarding-clear-probe-facts"),
  realtimeOnboardingSpeculate: request("profile:realtime-onboarding-speculate"),
  realtimeOnboardingCancelSpeculation: request("profile:realtime-onboarding-cancel-speculation"),
  realtimeOnboardingEnd: request("profile:realtime-onboarding-end"),
  realtimeOnboardingWakeUp: request("profile:realtime-onboarding-wake-up"),
  realtimeOnboardingSubmitText: request("profile:realtime-onboarding-submit-text"),
  realtimeOnboardingSetOutputMode: request("profile:realtime-onboarding-set-output-mode"),
  realtimeOnboardingToolResult: request("profile:realtime-onboarding-tool-result"),
  realtimeOnboardingDeliverProbeFindings: request("profile:realtime-onboarding-deliver-probe-findings"),
  onRealtimeOnboardingAudio: subscription("profile:realtime-onboarding-audio"),
  onRealtimeOnboardingAudioDone: subscription("profile:realtime-onboarding-audio-done"),
  onRealtimeOnboardingUserTranscript: subscription("profile:realtime-onboarding-user-transcript"),
  onRealtimeOnboardingUserTranscriptDelta: subscription("profile:realtime-onboarding-user-transcript-delta"),
  onRealtimeOnboardingAgentTranscriptDelta: subscription(
    "profile:realtime-onboarding-agent-transcript-delta",
  ),
  onRealtimeOnboardingFactRecorded: subscription("profile:realtime-onboarding-fact-recorded"),
  onRealtimeOnboardingComplete: subscription("profile:realtime-onboarding-complete"),
  onRealtimeOnboardingError: subscription("profile:realtime-onboarding-error"),
  onRealtimeOnboardingSpeechStarted: subscription("profile:realtime-onboarding-speech-started"),
  onRealtimeOnboardingSpeechStopped: subscription("profile:realtime-onboarding-speech-stopped"),
  onRealtimeOnboardingWorkspaceRequest: subscription("profile:realtime-onboarding-workspace-request"),
  onRealtimeOnboardingQuestionRequest: subscription("profile:realtime-onboarding-question-request"),
  onRealtimeOnboardingSkipProbe: subscription("profile:realtime-onboarding-skip-probe"),
});

/**
 * Numbers after a guarded call are the places of the arguments that mustn't be blank, counted from
 * 0. `addServer` and `updateServer` check places 0 and 2 on every call, and place 3 only if it's
 * given; `removeServer` checks 0 and 1, and 2 if given. If a parameter is inserted in one of these
 * calls, its numbers have to move too. The transport is needed only for `removeAllListeners`.
 */
export function createMcpAPI({ request, subscription, projected }: Channels, transport: Transport) {
  // The plain request, to which the member of the same name adds a check of its arguments.
  const setSecrets = request("mcp:set-secrets");
  return {
    initialize: guarded(request("mcp:initialize")),
    getServers: request("mcp:get-servers"),
    getServer: guarded(request("mcp:get-server")),
    connectServer: guarded(request("mcp:connect-server")),
    disconnectServer: guarded(request("mcp:disconnect-server")),
    reconnectServer: guarded(request("mcp:reconnect-server")),
    refreshServer: guarded(request("mcp:refresh-server")),
    enableServer: guarded(request("mcp:enable-server")),
    disableServer: guarded(request("mcp:disable-server")),
    addServer: guardedWhenGiven(guarded(request("mcp:add-server"), 0, 2), 3),
    updateServer: guardedWhenGiven(guarded(request("mcp:update-server"), 0, 2), 3),
    removeServer: guardedWhenGiven(guarded(request("mcp:remove-server"), 0, 1), 2),
    triggerSignIn: guarded(request("mcp:trigger-sign-in")),
    getSignInStatus: guarded(request("mcp:get-sign-in-status")),
    signOut: guarded(request("mcp:sign-out")),
    cancelAuth: guarded(request("mcp:cancel-auth")),
    clearAuthTokens: guarded(request("mcp:clear-auth-tokens")),
    getAllTools: request("mcp:get-all-tools"),
    getAllResources: request("mcp:get-all-resources"),
    getAllPrompts: request("mcp:get-all-prompts"),
    callTool: guarded(request("mcp:call-tool"), 0, 1),
    readResource: guarded(request("mcp:read-resource"), 0, 1),
    getPrompt: guarded(request("mcp:get-prompt"), 0, 1),
    getPermissions: request("mcp:get-permissions"),
    getFileFault: request("mcp:get-file-fault"),
    setPermission: guarded(request("mcp:set-permission")),
    removePermission: guarded(request("mcp:remove-permission")),
    setSecrets: guarded(
      async (
        server: string,
        secrets: Record<string, string>,
        keysToRemove?: unknown,
        ...scope: [McpOwnScope?]
      ) => {
        // Trimming is only part of the test: a key of mere spaces is refused, but " a " is
        // accepted and sent with its spaces.
        const isName = (key: unknown) => typeof key === "string" && key.trim() !== "";
        // Undefined means that no keys are to be removed, and an empty array passes too, since
        // `every` is true for it. Null, a single string or an array such as `["a", ""]` is
        // refused. As the function is async, callers see this as a rejected promise, and nothing
        // has been sent by then.
        if (keysToRemove !== undefined && !(Array.isArray(keysToRemove) && keysToRemove.every(isName)))
          throw new Error("keysToRemove must be an array of non-empty strings");
        // Spreading `scope` keeps an omitted scope out of the call, instead of sending an
        // additional undefined. `keysToRemove` has a fixed place before it and is passed even when
        // undefined.
        return setSecrets(server, secrets, keysToRemove as string[] | undefined, ...scope);
      },
    ),
    getSecretKeys: guarded(request("mcp:get-secret-keys")),
    getSecrets: guarded(request("mcp:get-secrets")),
    deleteSecrets: guarded(request("mcp:delete-secrets")),
    getRoots: request("mcp:get-roots"),
    setRoots: request("mcp:set-roots"),
    addRoot: guarded(request("mcp:add-root")),
    removeRoot: guarded(request("mcp:remove-root")),
    onSignInChanged: projected("mcp:sign-in-changed", (server, status) => [server, status] as const),
    onServerChanged: projected("mcp:server-changed", (server, record) => [server, record] as const),
    onToolsChanged: subscription("mcp:tools-changed"),
    onResourcesChanged: subscription("mcp:resources-changed"),
    onPromptsChanged: subscription("mcp:prompts-changed"),
    onServersChanged: subscription("mcp:servers-changed"),
    onRootsChanged: subscription("mcp:roots-changed"),
    onReinitializing: projected("mcp:reinitializing", () => []),
    // Works on whole channels, so it also drops listeners that other code added to the same
    // transport, not just those added through this object.
    removeAllListeners: (): void => {
      // Listeners for `mcp:sign-in-changed` stay, because the list doesn't contain that channel.
      for (const channel of MCP_CHANGES) transport.offAll(channel);
    },
  };
}

/** Allows a missing argument, but throws for a blank one. */
function guardedWhenGiven<Args extends unknown[], Result>(
  call: (...args: Args) => Result,
  place: number,
): (...args: Args) => Result {
  // Made once, on top of the given call, so checks that the call already has apply on both paths.
  // With place 3, an undefined fourth argument goes straight to `call`, while an empty string goes
  // to `strict` and is refused. Null isn't undefined, so it takes the strict path too.
  const strict = guarded(call, place);
  return (...args) => (args[place] === undefined ? call(...args) : strict(...args));
}

/**
 * The channels that `removeAllListeners` clears. A new event in `createMcpAPI` isn't cleared until
 * its channel is added here.
 */
const MCP_CHANGES = [
  "mcp:server-changed",
  "mcp:tools-changed",
  "mcp:resources-changed",
  "mcp:prompts-changed",
  "mcp:servers-changed",
  "mcp:roots-changed",
  "mcp:reinitializing",
];
