/*
 * Builds the one store that holds the window's chats and joins it to the file browser. Groups of
 * actions come from factories and are spread into a single state object. They don't import each
 * other's state but share the same parts: access to the chats, the link to the host's history, the
 * project map, the branch rechecks and the map of restores. Actions reach one another through the
 * store's state, so a call from one group to another works only once the store is built.
 */
import { create } from "zustand";
import { subscribeWithSelector } from "zustand/middleware";
import { createAccess } from "./access";
import { createAssistantActions } from "./assistantActions";
import { createBranchActions } from "./branchActions";
import { createBranchRechecks } from "./branchRechecks";
import { createChatState } from "./chatState";
import { createCloneActions } from "./cloneActions";
import { createCompactActions } from "./compactActions";
import { createEvictionActions } from "./evictionActions";
import { joinFileBrowser } from "./fileBrowserSelection";
import { createFinishActions } from "./finishActions";
import { createHistoryActions } from "./historyActions";
import { createHistoryLink, type HistoryLink } from "./historyLink";
import type { StoreParts } from "./parts";
import { createProjectMap } from "./projectMap";
import { createReadActions } from "./readActions";
import { createRestoreActions } from "./restoreActions";
import { createSelectionActions } from "./selectionActions";
import { createSessionActions } from "./sessionActions";
import { createSettingActions } from "./settingActions";
import { createSourceControlNoteActions } from "./sourceControlNoteActions";
import { createStateActions } from "./stateActions";
import { createStubActions } from "./stubActions";
import { createTurnActions } from "./turnActions";
import type { ChatStore, ChatStoreApi } from "./types";
import { createUserMessageActions } from "./userMessageActions";

let history: HistoryLink;

export const chatStore: ChatStoreApi = create<ChatStore>()(
  subscribeWithSelector((set, get, api) => {
    const chats = createAccess(get, set);
    const projects = createProjectMap();
    // The state is looked up inside the callback because it doesn't exist yet at this point:
    // `get()` has nothing to return until this function has returned the initial state.
    const rechecks = createBranchRechecks((sessionId) => get().validateAndApplyBranchSelections(sessionId));
    history = createHistoryLink(chats);
    const parts: StoreParts = { chats, history, projects, rechecks, restores: new Map() };
    return {
      chatState: createChatState(),
      chatMessages: [],
      currentPath: null,
      imageCarouselState: null,
      generatingSessionIds: [],
      errorSessionIds: [],
      _activeSessionId: null,
      _messagesBySession: new Map(),
      _stateBySession: new Map(),
      _streamJobIndex: new Map(),
      _projectBySession: projects.projects,

      ...createReadActions(chats),
      ...createStateActions(chats),
      ...createSessionActions(parts),
      ...createBranchActions(parts),
      ...createTurnActions(parts),
      ...createHistoryActions(parts),
      ...createSettingActions(parts),
      ...createSelectionActions(parts),
      ...createUserMessageActions(parts),
      ...createCloneActions(parts),
      ...createStubActions(parts),
      ...createAssistantActions(parts),
      ...createFinishActions(parts),
      ...createSourceControlNoteActions(parts),
      ...createEvictionActions(parts),
      ...createCompactActions(parts),
      ...createRestoreActions(parts),

      subscribeToGeneratingChanges: (callback) =>
        api.subscribe(
          ({ generatingSessionIds }) => generatingSessionIds,
          (now, before) => {
            // Reports only chats whose membership changed. From ["a", "b"] to ["b", "c"], the
            // callback gets "a" with true, false and "c" with false, true, and nothing for "b".
            // The set keeps a chat in both lists from being visited twice.
            for (const id of new Set([...before, ...now]))
              if (before.includes(id) !== now.includes(id))
                callback(id, before.includes(id), now.includes(id));
          },
        ),
    };
  }),
);

export const useGeneratingSessionIds = (): string[] =>
  chatStore(({ generatingSessionIds }) => generatingSessionIds);
export const useErrorSessionIds = (): string[] => chatStore(({ errorSessionIds }) => errorSessionIds);

// Has to come after the store is created, since it subscribes to it.
joinFileBrowser(chatStore);
