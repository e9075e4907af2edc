/*
 * Manages the message and state slots of chats, the active chat and the project each chat belongs
 * to. Activating a chat creates its slots, publishes them as the shown chat, and then starts the
 * file selection and restores in the background. Unloading a chat removes its slots from the maps,
 * and views of the active chat are cleared by a separate publish. The project lookup falls back to
 * the window's current path, so code that forgets a chat's project must read it first.
 */
import type { ChatMessage } from "../../../contract";
import { LogCategory, logger } from "../../core";
import { useFileBrowserStore } from "../../files";
import { attemptStep } from "../attempt";
import { releaseAllMediaObjectUrls } from "../messages/mediaObjectUrls";
import { needs } from "../needs";
import { isSameProjectPath } from "../persistence/projectPath";
import { streamRegistry } from "../streams/streamRegistry";
import { createChatState } from "./chatState";
import type { StoreParts } from "./parts";
import { restoreBranchSelections } from "./restoreBranchSelections";
import { listBusySessions } from "./stateActions";

/** Determines which chats are loaded, which one is active and which project each belongs to. */
export interface SessionActions {
  /** the chat's stored project, or else the window's current one */
  getSessionProject(sessionId: string | null | undefined): string | null;
  /** like `getSessionProject`, but only the active chat can use the window's current project */
  getOwnedSessionProject(sessionId: string | null | undefined): string | null;
  setSessionProject(sessionId: string, projectPath: string): void;
  setCurrentPath(path: string | null): void;
  setActiveSession(sessionId: string): void;
  /** Called when no pane shows a chat: no chat is active then. */
  leaveActiveSession(): void;
  /** creates an empty message list and a default state, without making the chat active */
  ensureSessionInitialized(sessionId: string): void;
  /** loads what isn't loaded yet of the chat's messages and state; each chat on screen calls this */
  ensureSessionHydrated(sessionId: string): Promise<void>;
  /** unloads chats that aren't open; with a project, only its chats */
  ensureSessionsSynced(openIds: ReadonlySet<string>, projectPath?: string | null): void;
  setMessages(sessionId: string, messages: ChatMessage[]): void;
  dropSessionMessages(sessionId: string): void;
  purgeSession(sessionId: string): void;
}

const BRANCH_RESTORE_MS = 200;

export function createSessionActions({
  chats,
  history,
  projects,
  rechecks,
  restores,
}: StoreParts): SessionActions {
  const ownProject = (sessionId: string) => projects.projects.get(sessionId);

  // A chat without a recorded project gets the current path, so its answer can change when the
  // window's project does.
  const getSessionProject = (sessionId: string | null | undefined): string | null =>
    (sessionId && ownProject(sessionId)) || chats.get().currentPath;

  // Fills only what is missing, so calling it for a loaded chat keeps its messages and state.
  function ensureSlots(sessionId: string): void {
    const { _messagesBySession, _stateBySession } = chats.get();
    if (!_messagesBySession.has(sessionId)) _messagesBySession.set(sessionId, []);
    if (!_stateBySession.has(sessionId)) _stateBySession.set(sessionId, createChatState());
  }

  /** Removes a chat's messages and state. The active chat stays active, but is empty. */
  function forgetSlots(sessionId: string): void {
    // Without this, a later restore could join one that was started for the removed slots. The old
    // restore stops at its next check if the chat still has no state by then.
    restores.delete(sessionId);
    rechecks.cancel(sessionId);
    chats.get()._messagesBySession.delete(sessionId);
    chats.get()._stateBySession.delete(sessionId);
  }
  // Creates new objects at each call, so chats shown later can't share a state.
  const nothingShown = () => ({ chatMessages: [], chatState: createChatState() });

  function syncFileSelection(sessionId: string): void {
    const projectPath = getSessionProject(sessionId);
    const { setSelectedPathsForActiveChat } = chats.get();
    const fileBrowser = useFileBrowserStore.getState();
    // Files that the user selected while no chat was active are meant for the next chat.
    const ticked = fileBrowser.selectionOwner ? [] : [...fileBrowser.selectedPaths];
    const own = chats.stateOf(sessionId)?.selectedPaths ?? [];
    // With own files [a, b] and ticked files [b, c], the chat gets [a, b, c]. Without a project
    // the selection is emptied, as paths mean nothing there.
    const paths = projectPath ? [...new Set([...own, ...ticked])] : [];
    // Saved only if ticked files were added; otherwise the list just repeats what the chat already
    // had.
    void setSelectedPathsForActiveChat(paths, { persist: ticked.length > 0 });
    if (projectPath) fileBrowser.setSelectedPaths(paths, projectPath, sessionId);
    else fileBrowser.resetFileBrowserSelection();
  }

  const restoreMessages = (sessionId: string) =>
    void attemptStep(() => chats.get()._restoreChatMessages(sessionId));

  return {
    getSessionProject,
    getOwnedSessionProject: (sessionId) => {
      if (!sessionId || chats.isActive(sessionId)) return getSessionProject(sessionId);
      return ownProject(sessionId) ?? null;
    },
    setSessionProject: projects.record,

    setCurrentPath: (path) => {
      // The ticked files belong to the project being left. Setting the same path again keeps them.
      if (path !== chats.get().currentPath) useFileBrowserStore.getState().resetFileBrowserSelection();
      chats.publish({ currentPath: path });
    },

    setActiveSession: (sessionId) => {
      // Media URLs belong to the chat being left. Activating the chat that is already active must
      // keep them, since its messages still show them.
      if (!chats.isActive(sessionId)) releaseAllMediaObjectUrls();
      // Must come before the publish, which reads both slots and would otherwise show undefined.
      ensureSlots(sessionId);
      logger.info(LogCategory.CHAT_STORE, "Active chat: {}", sessionId);
      chats.publish({
        _activeSessionId: sessionId,
        chatMessages: chats.messagesOf(sessionId),
        chatState: chats.stateOf(sessionId),
        imageCarouselState: null,
      });
      // Runs after the publish because it sets the selection through the active chat id, which
      // would still be the previous chat's before that.
      void attemptStep(
        () => syncFileSelection(sessionId),
        "[chatStore] setting file browser selected paths for active session failed",
        LogCategory.RENDERER,
      );
      // An empty list can mean not loaded yet or really empty, so a chat without messages asks the
      // host at each activation. A filled list isn't loaded again.
      if (chats.messagesOf(sessionId)?.length === 0) restoreMessages(sessionId);
      if (!chats.stateOf(sessionId)?._modelPresetsRestoredOrUserSelected)
        void chats.get()._restoreChatState(sessionId);
      // The stored branch path is matched against the messages held when the timer fires, so the
      // load started above gets a head start. Project and state are looked up then too, not now.
      setTimeout(() => restoreBranchSelections(chats, rechecks, sessionId), BRANCH_RESTORE_MS);
    },

    leaveActiveSession: () => chats.publish({ _activeSessionId: null, ...nothingShown() }),

    ensureSessionInitialized: (sessionId) => {
      const isNew = !chats.stateOf(sessionId);
      ensureSlots(sessionId);
      logger.info(LogCategory.CHAT_STORE, "Chat {} is ready", sessionId);
      if (isNew) chats.publish(listBusySessions(chats.get()));
    },

    ensureSessionHydrated: async (sessionId) => {
      const { _restoreChatMessages, _restoreChatState } = chats.get();
      // Both run side by side, and a skipped one counts as finished. The result rejects if the
      // messages can't be loaded, while a failed state restore doesn't show here.
      await Promise.all([
        !chats.messagesOf(sessionId)?.length && _restoreChatMessages(sessionId),
        !chats.stateOf(sessionId)?._modelPresetsRestoredOrUserSelected && _restoreChatState(sessionId),
      ]);
    },

    ensureSessionsSynced: (openIds, projectPath) => {
      // A chat without a recorded project is in scope for any project, so it is unloaded too when
      // it isn't open.
      const isInScope = (sessionId: string) => {
        const own = ownProject(sessionId);
        return !projectPath || !own || isSameProjectPath(own, projectPath);
      };
      const { _messagesBySession, _stateBySession, _activeSessionId } = chats.get();
      // A chat with a running turn keeps its slots even when it isn't open, since the reply is
      // still being written into them.
      const isGenerating = (sessionId: string) => chats.stateOf(sessionId)?.isGenerating === true;
      // a task graph continues to write into chats whose tabs the user has closed
      for (const sessionId of new Set([..._messagesBySession.keys(), ..._stateBySession.keys()]))
        if (
          !openIds.has(sessionId) &&
          isInScope(sessionId) &&
          !isGenerating(sessionId) &&
          !needs.isDagChildChat(sessionId)
        )
          forgetSlots(sessionId);
      for (const sessionId of openIds) {
        if (projectPath) projects.record(sessionId, projectPath);
        ensureSlots(sessionId);
      }
      // Checked apart from the unloading: an active chat that is still generating keeps its slots
      // but is no longer the active one.
      if (_activeSessionId && !openIds.has(_activeSessionId) && isInScope(_activeSessionId))
        chats.publish({ _activeSessionId: null, ...nothingShown() });
    },

    setMessages: (sessionId, messages) => {
      chats.install(sessionId, { messages });
      // New messages can change which branches exist, and only the active chat needs that looked
      // at now.
      if (chats.isActive(sessionId)) rechecks.arm(sessionId);
    },

    dropSessionMessages: (sessionId) => {
      history.forget(getSessionProject(sessionId), sessionId);
      forgetSlots(sessionId);
      // Here the chat stays active and shows an empty list, unlike in `purgeSession`. Its recorded
      // project is kept as well.
      chats.publish(chats.isActive(sessionId) ? nothingShown() : {});
    },

    purgeSession: (sessionId) => {
      // Read before `projects.forget`, after which the lookup would return the window's current
      // path and the wrong history could be forgotten.
      const projectPath = getSessionProject(sessionId);
      history.forget(projectPath, sessionId);
      projects.forget(sessionId);
      void attemptStep(() => needs.disposeReviewSession(sessionId));
      // Each cleanup is attempted on its own, so a failure in one doesn't keep the chat's slots
      // from being removed.
      void attemptStep(() => streamRegistry.cancelAll({ sessionId }));
      const { _streamJobIndex } = chats.get();
      for (const [jobId, job] of [..._streamJobIndex])
        if (job.sessionId === sessionId) _streamJobIndex.delete(jobId);
      forgetSlots(sessionId);
      chats.publish(chats.isActive(sessionId) ? { _activeSessionId: null, ...nothingShown() } : {});
    },
  };
}
