/*
 * Keeps the list of context files for each chat and saves it through the persistence layer. The
 * call for the active chat looks up its id and project and passes them to the call for a given
 * chat, which updates the window and saves. `setSelectedPaths` changes only the window's state.
 */
import { LogCategory, logger } from "../../core";
import { chatPersistence } from "../persistence/chatPersistence";
import { isSameProjectPath } from "../persistence/projectPath";
import type { StoreParts } from "./parts";
import { reuseEqualList } from "./reuseEqual";

/** The files selected as context for a chat. `persist` is true by default. */
export interface SelectionActions {
  setSelectedPaths(paths: Iterable<string>): void;
  setSelectedPathsForChat(
    projectPath: string | null,
    sessionId: string,
    paths: Iterable<string>,
    options?: { persist?: boolean },
  ): Promise<void>;
  setSelectedPathsForActiveChat(paths: Iterable<string>, options?: { persist?: boolean }): Promise<void>;
}

export function createSelectionActions({ chats }: StoreParts): SelectionActions {
  async function save(projectPath: string, sessionId: string, paths: string[]): Promise<void> {
    try {
      await chatPersistence.saveSelectedPathsForPath(projectPath, sessionId, paths);
    } catch (error) {
      logger.error(
        LogCategory.CHAT_STORE,
        "Failed to persist selected paths for chat {}: {}",
        sessionId,
        String(error),
      );
    }
  }

  const setSelectedPathsForChat: SelectionActions["setSelectedPathsForChat"] = async (
    projectPath,
    sessionId,
    paths,
    { persist = true } = {},
  ) => {
    // Copied once, because an iterable such as a generator can't be read a second time for the
    // state.
    const selectedPaths = [...paths];
    // The save starts here but is awaited last, so the window updates without waiting for it.
    // `save` catches its own errors, so callers aren't told of a failed write.
    const saving = persist && projectPath && save(projectPath, sessionId, selectedPaths);
    const ownProject = chats.get().getSessionProject(sessionId);
    // The window's state changes only if the chat belongs to the given project; the save above
    // doesn't depend on this. An equal list keeps its identity, so a running state restore doesn't
    // mistake it for a new choice.
    if (ownProject === projectPath || isSameProjectPath(ownProject, projectPath))
      chats.patchState(sessionId, {
        selectedPaths: reuseEqualList(chats.stateOf(sessionId)?.selectedPaths, selectedPaths),
      });
    await saving;
  };

  return {
    setSelectedPaths: (paths) => {
      const { _activeSessionId } = chats.get();
      if (_activeSessionId) chats.patchState(_activeSessionId, { selectedPaths: [...paths] });
    },
    setSelectedPathsForChat,
    setSelectedPathsForActiveChat: async (paths, options) => {
      const { _activeSessionId, getSessionProject } = chats.get();
      if (!_activeSessionId) return;
      await setSelectedPathsForChat(getSessionProject(_activeSessionId), _activeSessionId, paths, options);
    },
  };
}
