/*
 * Keeps the proposed file edits of chats in one zustand store and offers the calls that read,
 * stream, merge and decide on them. The records sit in a map by chat and then by message.
 * `createDiffMemory` gets the store's api, and the merge, tool call and decision functions all
 * share that one `memory` for loading, changing and saving. Records are changed in place, so a
 * method that changes one has to report it with `memory.changed`, since the object's identity
 * alone doesn't show the change.
 */
import { create } from "zustand";
import { chatStore, isSameProjectPath } from "../../chat";
import { LogCategory, logger } from "../../logger";
import { addDiff, findBlockDiff, findToolDiff, hasPath, obtainMessageState } from "./chatDiffs";
import { createDiffActions } from "./diffActions";
import { createDiffMemory } from "./diffMemory";
import { createMergeFileDiff } from "./mergeFileDiff";
import { createToolCallDiffs } from "./toolCallDiffs";
import type { FileStateStore } from "./types";

export const fileStateStore = create<FileStateStore>()((set, get, api) => {
  const memory = createDiffMemory(api);
  // The optional chaining lets the store be created where there is no `window` or no `hostAPI`; it
  // then simply doesn't listen for decisions.
  globalThis.window?.hostAPI?.fileChangeSnapshots.onDecided(
    (_event, { chatId }) => void memory.follow(chatId),
  );
  return {
    _chatToDiffMap: new Map(),
    _currentPath: null,
    _version: 1,
    _loadingChatIds: new Set(),

    setCurrentPath: (projectPath) => set({ _currentPath: projectPath }),
    onSetActiveSession: (chatId) => void memory.load(chatId),
    ensureFileDiffSync: async (openChatIds, projectPath) => {
      const { _projectBySession } = chatStore.getState();
      // The loop runs over a copy of the keys, so that nothing `forget` does to the map can
      // disturb it.
      for (const chatId of [...get()._chatToDiffMap.keys()]) {
        const project = _projectBySession.get(chatId);
        if (openChatIds.has(chatId)) continue;
        // A closed chat that is known to belong to another project is kept. If `projectPath` is
        // project A, a closed chat of project B stays, while one without a recorded project is
        // forgotten.
        if (!projectPath || !project || isSameProjectPath(project, projectPath)) memory.forget(chatId);
      }
      for (const chatId of openChatIds)
        if (!get()._chatToDiffMap.has(chatId)) void memory.load(chatId, projectPath);
    },

    getDiffStatesByChat: (chatId) => get()._chatToDiffMap.get(chatId),
    getDiffStateByMessage: (chatId, messageId) => get()._chatToDiffMap.get(chatId)?.get(messageId),
    getDiffStateByFile: ({ chatId, messageId, filepath }) =>
      get()
        .getDiffStateByMessage(chatId, messageId)
        ?.fileDiffs.find((diff) => hasPath(diff, filepath)),

    streamNewFileDiff: async (diffId, { editDescription }) => {
      const state = obtainMessageState(memory.obtain(diffId.chatId), diffId.messageId);
      const known = findBlockDiff(state, diffId.filepath);
      const diff = known ?? addDiff(state, diffId, editDescription);
      if (known) {
        // A further block for the same file continues the existing record. "Add type" followed by
        // "Use it" becomes "Add type Use it", while a text equal to the recorded one isn't
        // appended.
        if (editDescription && known.fileEditDescription !== editDescription)
          known.fileEditDescription = `${known.fileEditDescription} ${editDescription}`.trim();
        known.status = "streaming";
      }
      memory.changed(diffId.chatId, diffId.messageId, [diff]);
      await memory.save(diffId.chatId);
    },
    mergeFileDiff: createMergeFileDiff(memory),
    ...createToolCallDiffs(memory, get),
    updateFileDiffState: (diffId, status) => {
      const state = get().getDiffStateByMessage(diffId.chatId, diffId.messageId);
      // If `findToolDiff` finds nothing, the first record of the message with this path is taken.
      const diff = findToolDiff(state, diffId) ?? get().getDiffStateByFile(diffId);
      if (!diff) return;
      logger.info(LogCategory.RENDERER, "[FileDiff] update status {} -> {}", diff.status, status);
      diff.status = status;
      memory.changed(diffId.chatId, diffId.messageId, [diff]);
    },

    ...createDiffActions(memory, get),
  };
});
