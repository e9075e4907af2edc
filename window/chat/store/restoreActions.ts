/*
 * Brings a chat's stored messages and state from the host back into the window's store. The
 * messages arrive as one snapshot, which is converted, saved again where the conversion changed
 * something, and then accepted. The state is loaded value by value in a fixed order. The user can
 * go on working meanwhile, so after waiting for the host the code looks at the live store again
 * and gives way to newer local data. Calls for a chat that overlap share the running restore,
 * which stays in a map until it settles.
 */
import type { ChatMessage, ConversationSnapshot } from "../../../contract";
import { getHostErrorMessage, LogCategory, logger, useGlobalStore } from "../../core";
import { attemptStep } from "../attempt";
import { acknowledgeSnapshot, mutationBuilderFromSnapshot } from "../history/buildMutation";
import { hostAPI } from "../hostAPI";
import { upgradeStoredMessage } from "../messages/upgradeStored";
import { needs } from "../needs";
import { chatPersistence } from "../persistence/chatPersistence";
import { isEphemeralChat } from "../persistence/ephemeralChats";
import { isSameProjectPath } from "../persistence/projectPath";
import { type ChatSessionState, createChatState } from "./chatState";
import { endAbandonedReplies, liveSubagentId } from "./endAbandonedReplies";
import type { StoreParts } from "./parts";

export interface RestoreActions {
  /** loads the messages, or waits for the load that is already running; rejects if the host fails */
  _restoreChatMessages(sessionId: string): Promise<void>;
  /** restores the state, or waits for the restore that is already running; never rejects */
  _restoreChatState(sessionId: string): Promise<void>;
}

export function createRestoreActions({ chats, history, rechecks, restores }: StoreParts): RestoreActions {
  // Holds the running message load of each chat, so that a second caller gets the same promise.
  // State restores are kept in the shared `restores` instead, which the session actions also clear
  // when they unload a chat.
  const loading = new Map<string, Promise<void>>();

  async function restoreMessages(sessionId: string): Promise<void> {
    const { getSessionProject, acceptConversationSnapshot } = chats.get();
    const projectPath = getSessionProject(sessionId);
    if (!projectPath) return;
    if (!chats.messagesOf(sessionId)) chats.get()._messagesBySession.set(sessionId, []);

    const loaded = await hostAPI().getConversationHistory?.(projectPath, sessionId);
    // The chat can move to another project during the load, and then the answer no longer belongs
    // to it. A missing host method or an empty answer ends here too, without an error, so the
    // caller still marks the messages as loaded.
    if (!loaded || !isSameProjectPath(getSessionProject(sessionId), projectPath)) return;
    // A snapshot older than what the window has is dropped: with revision 7 here and 5 loaded,
    // nothing changes. A chat without a revision counts as -1, so it accepts a loaded revision of
    // 0.
    if ((chats.stateOf(sessionId)?.historyRevision ?? -1) > loaded.revision) return;
    const upgraded = await endAbandonedReplies(
      projectPath,
      sessionId,
      loaded.messages.map(upgradeStoredMessage),
    );
    // Checked after the waits above, because the user may have added messages in the meantime.
    // Accepting the snapshot would then remove messages whose writes are still pending.
    if (isAhead(sessionId)) return;

    const stored = await storeUpgraded(projectPath, sessionId, loaded, upgraded);
    // Not awaited, so slow diffs don't hold back the messages. It comes before the check for a
    // live agent because the diffs are wanted in that case too.
    void attemptStep(() => needs.loadFileDiffsOfChat(sessionId));
    // A running agent's reply is newer here than in the stored messages, which would replace it.
    if (chats.findMessage(sessionId, liveSubagentId(sessionId))) return;
    acceptConversationSnapshot(sessionId, stored);
  }

  /** Whether this window has changes that the host's response can't contain yet. */
  const isAhead = (sessionId: string): boolean =>
    Boolean(chats.messagesOf(sessionId)?.length) && chatPersistence.hasPendingWrites(sessionId);

  /** Stores the converted messages. Returns the new snapshot, or the old one if that fails. */
  async function storeUpgraded(
    projectPath: string,
    sessionId: string,
    loaded: ConversationSnapshot,
    upgraded: ChatMessage[],
  ): Promise<ConversationSnapshot> {
    history.acknowledger(projectPath, sessionId)(loaded);
    // Compares by identity and position, so the conversion must keep the order and return the same
    // object for an unchanged message. From loaded [a, b] and upgraded [a, b2], only b2 is saved.
    const changed = upgraded.filter((message, index) => message !== loaded.messages[index]);
    if (changed.length === 0) return loaded;
    // Stays the loaded snapshot unless the save reports a commit, so a failed save still leaves
    // something to show.
    let committed = loaded;
    await attemptStep(() => {
      const mutation = mutationBuilderFromSnapshot(acknowledgeSnapshot(loaded), loaded.messages)(changed);
      const onCommitted = (snapshot: ConversationSnapshot) => {
        committed = snapshot;
        history.acknowledger(projectPath, sessionId)(snapshot);
      };
      return chatPersistence.saveMessagesForPath(projectPath, sessionId, { mutation, onCommitted });
    });
    return committed;
  }

  async function restoreState(sessionId: string, projectPath: string): Promise<void> {
    if (!chats.stateOf(sessionId)) chats.get()._stateBySession.set(sessionId, createChatState());
    // Kept to detect by identity whether the selection was replaced while the restore was running.
    const selectedAtStart = chats.stateOf(sessionId)?.selectedPaths;
    // Until the host has created the chat, the user's choices exist only in this window.
    const isOnlyHere = isEphemeralChat(projectPath, sessionId);
    // The restore goes on if another project is shown by now, since a turn may be waiting for the model.
    const isWanted = () =>
      chats.get().getSessionProject(sessionId) === projectPath && chats.stateOf(sessionId) !== undefined;

    /** Loads one value and applies it, unless the restore is no longer needed. Returns whether to continue. */
    async function step<T>(
      what: string,
      load: () => Promise<T>,
      apply: (answer: T, state: ChatSessionState) => Partial<ChatSessionState> | undefined,
    ): Promise<boolean> {
      try {
        const answer = await load();
        // Read again after the load, so that `apply` merges into the current state and not into
        // the one from before the wait.
        const state = chats.stateOf(sessionId);
        if (!state || !isWanted()) return false;
        const patch = apply(answer, state);
        if (patch) chats.patchState(sessionId, patch);
      } catch (error) {
        // A failure of a restore that is no longer wanted isn't logged. Otherwise the failure is
        // logged and the next step still runs, so one unreadable value doesn't cost the chat the
        // others.
        if (!isWanted()) return false;
        logger.warn(
          LogCategory.CHAT_STORE,
          `[chatStore] ${what} failed for {}: {}`,
          sessionId,
          String(error),
        );
      }
      return true;
    }

    const steps = [
      () =>
        step(
          "loadSelectedPaths",
          () => chatPersistence.loadSelectedPathsForPath(projectPath, sessionId),
          (selectedPaths, state) =>
            state.selectedPaths === selectedAtStart && !isOnlyHere ? { selectedPaths } : undefined,
        ),
      () =>
        step(
          "loadBranchSelections",
          () => chatPersistence.loadBranchSelectionsForPath(projectPath, sessionId),
          (loaded, state) => {
            if (chats.isActive(sessionId)) rechecks.arm(sessionId, isWanted);
            // Selections made in the window win over stored ones: loaded {a: 1, b: 2} with current
            // {b: 3} gives {a: 1, b: 3}.
            return { branchSelections: { ...loaded, ...state.branchSelections } };
          },
        ),
      () =>
        step(
          "loadApprovedPlan",
          () => chatPersistence.loadApprovedPlanForPath(projectPath, sessionId),
          (record) => {
            if (record?.plan)
              logger.info(LogCategory.CHAT_STORE, "Restored a plan of {} tasks", record.plan.tasks?.length);
            // Without a stored plan the field becomes null, which replaces whatever plan the state
            // held.
            return { approvedPlan: record?.plan ?? null };
          },
        ),
      () =>
        step(
          "loadApprovedTestPlan",
          () => chatPersistence.loadApprovedTestPlanForPath(projectPath, sessionId),
          (record) => {
            if (record?.testPlan)
              logger.info(
                LogCategory.CHAT_STORE,
                "Found a test plan of {} tasks",
                record.testPlan.tasks?.length,
              );
            // The test plan is only logged. Returning undefined leaves the state untouched.
            return undefined;
          },
        ),
      () => restorePresets(),
    ];

    async function restorePresets(): Promise<boolean> {
      // Read when this step runs, after the other loads, so it uses the providers and key status
      // of that moment.
      const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
      const load = () =>
        chatPersistence.loadModelPresetsFromConfigForPath(
          projectPath,
          sessionId,
          providers,
          apiKeyValidationStatus,
        );
      // Presets that the user chose during the load are kept. The flag is set only if a main
      // preset was found, so a chat that got just a merge preset is restored again when it next
      // becomes active.
      const goesOn = await step("loadModelPresets", load, ({ main, merge }, state) => ({
        ...(!state._modelPresetsRestoredOrUserSelected && {
          ...(main && { mainModelPreset: main }),
          ...(merge && { mergeModelPreset: merge }),
        }),
        ...(main && { _modelPresetsRestoredOrUserSelected: true }),
      }));
      // Also set after a failed load, because `step` returns true then. Code waiting for the model
      // can thus tell a finished attempt from one still running.
      if (goesOn) chats.patchState(sessionId, { _modelLoadAttempted: true });
      return goesOn;
    }

    // One after the other, since the first step that finds the restore unwanted must stop the
    // rest.
    for (const run of steps) if (!(await run())) return;
  }

  return {
    _restoreChatMessages: (sessionId) => {
      const running = loading.get(sessionId);
      if (running) return running;
      const mark = (_messagesLoaded: boolean, _loadFailure?: string) => {
        // `restore` is declared further down, but `mark` runs only from promise callbacks, which
        // can't fire before the assignment.
        if (loading.get(sessionId) === restore) loading.delete(sessionId);
        if (chats.stateOf(sessionId)) chats.patchState(sessionId, { _messagesLoaded, _loadFailure });
      };
      // A reload takes back the loaded flag until the new answer has arrived.
      if (chats.stateOf(sessionId)?._messagesLoaded) chats.patchState(sessionId, { _messagesLoaded: false });
      const restore = restoreMessages(sessionId).then(
        () => mark(true),
        (error) => {
          mark(false, getHostErrorMessage(error));
          // Thrown again so that callers sharing this promise learn of the failure, besides
          // finding it in the state.
          throw error;
        },
      );
      loading.set(sessionId, restore);
      return restore;
    },
    _restoreChatState: async (sessionId) => {
      const projectPath = chats.get().getSessionProject(sessionId);
      if (!projectPath) return;
      const running = restores.get(sessionId);
      // A restore for another project isn't joined. A new one takes its place in the map, and the
      // old one stops at its next `isWanted` check.
      if (running?.projectPath === projectPath) return running.end;
      const restore = { projectPath, end: restoreState(sessionId, projectPath) };
      restores.set(sessionId, restore);
      await restore.end;
      // A newer restore may have replaced this entry while it ran, and that one must stay
      // findable.
      if (restores.get(sessionId) === restore) restores.delete(sessionId);
    },
  };
}
