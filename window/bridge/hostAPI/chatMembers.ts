/*
 * Builds the chat part and the model part of the host API from the channel helpers. Most members
 * are simply the request function of one channel. Those written out as functions reorder or bundle
 * arguments, or filter events before the listener sees them. Many events have an add and a remove
 * member, both taken from one object that is created at the top of the function. The model part
 * also needs the transport itself, for a listener that unsubscribes on its own.
 */
import type { Channels, RawEventListener } from "../channels";
import type { Transport } from "../transport";

/** Conversations with the data stored beside them, turns and permissions. */
export function chatMembers({ request, message, bare, subscription }: Channels) {
  // Kept in a constant so that the add and the remove member below share one object.
  // `onChatStopped` and `onChatRemoved` go through `subscription` instead and have no separate
  // remove member.
  const generating = bare("chat:generating-changed");
  const outcome = bare("chat:turn-outcome-committed");
  // The channels for preparing a turn and for getting, committing and appending to a history are
  // the ones that `withHistoryCopies` replaces, by their exact names. Under another name here,
  // they would bypass the copies. Through such a transport, messages are shared between histories,
  // so callers must not modify them. `chat` and `project` below have permission functions with
  // equal names but different channels: `chat.grantPermission` and `project.grantPermission` are
  // not interchangeable.
  return {
    prepareChatTurn: request("chat:prepare-turn"),
    releaseChatTurn: request("chat:release-turn"),
    getConversationHistory: request("chat:get-conversation-history"),
    commitConversationHistory: request("chat:commit-conversation-history"),
    appendConversationNode: request("chat:append-conversation-node"),
    chatFlushMessages: request("chat:flush-messages"),
    chatFlushAllMessages: request("chat:flush-all-messages"),
    unsentMessages: {
      write: request("unsent:write"),
      send: request("unsent:send"),
      findDrafts: request("unsent:find-drafts"),
      takeBack: request("unsent:take-back"),
      hasDraft: request("unsent:has-draft"),
      onSent: subscription("unsent:sent"),
    },
    chatIsGenerating: request("chat:is-generating"),
    chatGetRecordedCalls: request("chat:get-recorded-calls"),
    onChatGeneratingChanged: generating.add,
    removeChatGeneratingChangedListener: generating.remove,
    onChatStopped: subscription("chat:stopped"),
    onChatRemoved: subscription("chat:removed"),
    onChatTurnOutcomeCommitted: outcome.add,
    removeChatTurnOutcomeCommittedListener: outcome.remove,

    chatEnsureRepo: request("chat:ensure-repo"),
    settleProject: request("chat:settle-project"),
    chatIsAvailable: request("chat:is-available"),
    chatGetAllChats: request("chat:get-all-chats"),
    chatGetActiveChats: request("chat:get-active-chats"),
    chatGetChatsByIds: request("chat:get-chats-by-ids"),
    chatGetChatPage: request("chat:get-chat-page"),
    chatSearchChats: request("chat:search-chats"),
    chatReconcileIndex: request("chat:reconcile-index"),
    chatGetCurrentChatId: request("chat:get-current-chat-id"),
    chatCreateChat: request("chat:create-chat"),
    chatSwitchChat: request("chat:switch-chat"),
    chatCloseChat: request("chat:close-chat"),
    chatDeleteChat: request("chat:delete-chat"),
    chatRenameChat: request("chat:rename-chat"),
    chatForkChat: request("chat:fork-chat"),
    chatGetChatMessages: request("chat:get-chat-messages"),
    chatSaveChatMessages: request("chat:save-chat-messages"),
    chatSaveChatMessagesWithActivePath: request("chat:save-chat-messages-with-active-path"),
    chatAppendMessage: request("chat:append-message"),
    chatSaveChatFile: request("chat:save-chat-file"),
    chatClearChatHistory: request("chat:clear-chat-history"),
    chatGetActiveBranchPath: request("chat:get-active-branch-path"),
    chatBuildActiveBranchPath: request("chat:build-active-branch-path"),
    chatSaveBranchSelections: request("chat:save-branch-selections"),
    chatGetBranchSelections: request("chat:get-branch-selections"),
    chatSaveSelectedPaths: request("chat:save-selected-paths"),
    chatGetSelectedPaths: request("chat:get-selected-paths"),
    chatSaveChatFileDiffs: request("chat:save-chat-file-diffs"),
    chatGetChatFileDiffs: request("chat:get-chat-file-diffs"),
    chatClearChatFileDiffs: request("chat:clear-chat-file-diffs"),
    chatSaveApprovedPlan: request("chat:save-approved-plan"),
    chatGetApprovedPlan: request("chat:get-approved-plan"),
    chatSaveWorkflowState: request("chat:save-workflow-state"),
    chatGetWorkflowState: request("chat:get-workflow-state"),
    chatSaveDAGState: request("chat:save-dag-state"),
    chatGetDAGState: request("chat:get-dag-state"),
    dagRestoreState: request("dag:restore-state"),
    chatSaveModelConfig: request("chat:save-model-config"),
    chatGetModelConfig: request("chat:get-model-config"),
    chatSaveModes: request("chat:save-modes"),
    chatGetModes: request("chat:get-modes"),
    chatSaveTabState: request("chat:save-tab-state"),
    chatGetTabState: request("chat:get-tab-state"),
    chatSaveUiState: request("chat:save-ui-state"),
    chatGetUiState: request("chat:get-ui-state"),
    chatSaveSaveState: request("chat:save-save-state"),
    chatGetSaveState: request("chat:get-save-state"),
    chatSaveChatBlocks: request("chat:save-chat-blocks"),
    chatGetChatBlocks: request("chat:get-chat-blocks"),
    chatClearChatBlocks: request("chat:clear-chat-blocks"),

    chat: {
      loadPermissions: request("chat:loadPermissions"),
      updatePermissionMode: request("chat:updatePermissionMode"),
      updateFileEditingPermission: request("chat:updateFileEditingPermission"),
      grantPermission: request("chat:grantPermission"),
      removePermission: request("chat:removePermission"),
      getPendingPermission: request("chat:get-pending-permission"),
      clearPendingPermission: request("chat:clear-pending-permission"),
      resumeFromPermission: request("chat:resume-from-permission"),
    },
    project: {
      loadPermissions: request("project:loadPermissions"),
      grantPermission: request("project:grantPermission"),
      removePermission: request("project:removePermission"),
      getGitStatus: request("project:getGitStatus"),
    },
    remoteSession: {
      watch: message("remote-session:watch"),
      unwatch: message("remote-session:unwatch"),
      onEvent: bare("remote-session:event").add,
      onSessionsChanged: bare("remote-session:sessions-changed").add,
      onOpenChat: bare("remote-session:open-chat").add,
      respondPermission: message("remote-session:permission-response"),
      cancelQueued: request("remote-session:cancel-queued"),
      sendQueuedNow: request("remote-session:send-queued-now"),
      holdQueued: request("remote-session:hold-queued"),
      moveQueuedNext: request("remote-session:move-queued-next"),
    },
  };
}

/** Model requests, their permission prompts, providers and slash commands. */
export function modelMembers(channels: Channels, transport: Transport) {
  // `transport` is used only by `onLLMResponseWithAutoCleanup`. The other members get by with the
  // helpers.
  const { request, message, bare, projected } = channels;
  // Serves three members. `removeAutoCleanupListener` is the same function as
  // `removeLLMResponseListener`, although its listeners were registered directly at the transport.
  // That works only as long as `remove` hands the listener to the transport unchanged.
  const response = bare("llm:response");
  // A prompt arrives on this channel, but its answer goes out on another one, through
  // `sendPermissionResponse`.
  const permission = bare("llm:permission-request");
  const subagent = bare("subagent:live-event");
  // Also gives `injectUserMessage` the type of its `blocks`, so that type follows the channel's
  // third parameter.
  const inject = request("llm:inject-user-message");
  const flush = request("llm:flush-user-injection");
  // Both the parameter and the result of `onLLMResponseWithAutoCleanup` have this type, so the
  // returned listener can be given to the remove member.
  type Response = RawEventListener<"llm:response">;
  // `abortLLM` and `abortLLMRequest` are two names for one channel, so a change to one of them
  // should be made to both.
  return {
    requestLLM: request("llm:request"),
    onLLMResponse: response.add,
    removeLLMResponseListener: response.remove,
    /** passes on the events of one request, and unsubscribes after the last one */
    onLLMResponseWithAutoCleanup: (requestId: string, listener: Response): Response => {
      // All requests share one channel, so events are told apart by their id. If "r1" and "r2" run
      // at once, the end of "r2" neither reaches the listener for "r1" nor unsubscribes it. On the
      // last event, marked by `done` or `error`, the wrapper unsubscribes first and then calls the
      // listener. The listener therefore still gets that event, and an exception in it can't leave
      // the wrapper registered.
      const registered: Response = (event, payload) => {
        if (payload.id !== requestId) return;
        if (payload.done || payload.error) transport.off("llm:response", registered);
        listener(event, payload);
      };
      // Earlier events aren't kept here for a late listener, so subscribe before starting the
      // request.
      transport.on("llm:response", registered);
      // Returns the wrapper, since that is what was registered. To stop before the last event,
      // pass this result to `removeAutoCleanupListener`. The caller's own listener would match
      // nothing there.
      return registered;
    },
    removeAutoCleanupListener: response.remove,
    abortLLM: request("llm:abort"),
    abortLLMRequest: request("llm:abort"),
    updateModelBudget: request("llm:update-model-budget"),
    // Callers give the request's id first, but the channel expects the text first:
    // `injectUserMessage("r1", "Wait", blocks, "i1")` becomes `inject("Wait", "r1", blocks,
    // "i1")`. Both are strings, so the compiler wouldn't notice a wrong order.
    injectUserMessage: (
      requestId: string,
      text: string,
      blocks: Parameters<typeof inject>[2],
      injectionId: string,
    ) => inject(text, requestId, blocks, injectionId),
    cancelUserInjection: request("llm:cancel-user-injection"),
    // An empty list is passed on as undefined, just like a missing one, so the host can't tell the
    // two apart. A list such as `["i1"]` goes through unchanged.
    flushUserInjection: (requestId: string, injectionIds?: string[]) =>
      flush(requestId, injectionIds?.length ? injectionIds : undefined),
    onPermissionRequest: permission.add,
    removePermissionRequestListener: permission.remove,
    sendPermissionResponse: message("llm:permission-response"),
    cancelQuestionAutoAnswer: message("llm:cancel-auto-answer"),
    onSubagentLiveEvent: subagent.add,
    removeSubagentLiveEventListener: subagent.remove,
    estimateTokensForText: request("estimate-tokens-for-text"),
    estimateTokensForTextBatch: request("estimate-tokens-for-text-batch"),
    // The type is taken from the first parameter of the channel's request function. Without an
    // argument the host gets an empty object instead of undefined.
    estimateAssembledToolTokens: (
      query: Parameters<ReturnType<typeof request<"estimate-assembled-tool-tokens">>>[0] = {},
    ) => request("estimate-assembled-tool-tokens")(query),

    getProviders: request("providers:get"),
    setProviders: request("providers:set"),
    changeProviders: request("providers:change"),
    onProviderLoad: request("on-provider-load"),
    onMergeModelUpdate: request("on-merge-model-update"),
    // Here the provider comes first and the endpoint last, while the next two functions begin with
    // the endpoint. All of these are strings, so a mix-up still compiles.
    listModels: (provider: string, apiKey?: string, apiEndpoint?: string) =>
      request("provider:list-models")({ provider, apiKey, apiEndpoint }),
    // `isUsers` stays undefined when it is left out and isn't turned into false.
    discoverModels: (endpoint: string, apiKey?: string, isUsers?: boolean) =>
      request("provider:discover-models")({ endpoint, apiKey, isUsers }),
    readModelInfo: (endpoint: string, apiKey?: string) =>
      request("provider:model-info")({ endpoint, apiKey }),
    probeLocalModels: request("probe-local-models"),
    projectSetMergeModel: request("project:set-merge-model"),
    projectGetMergeModel: request("project:get-merge-model"),

    slashCommands: {
      getCommands: request("slashcommand:get-commands"),
      reloadCommands: request("slashcommand:reload-commands"),
      getCommand: request("slashcommand:get-command"),
      getCommandsDirectory: request("slashcommand:get-commands-directory"),
      executeBuiltin: request("slashcommand:execute-builtin"),
      onUpdated: projected("slashcommands:updated", () => []),
    },
  };
}
