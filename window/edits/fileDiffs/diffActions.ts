/*
 * Queues the user's decisions per message and has `DiffSaveManager` carry them out. Each one first
 * stores pending edits, then saves the decision, copies its outcome onto the edits in memory and
 * stores these again. Chunk, file and message actions differ only in the `level` they pass, and an
 * undo takes its turn in the same queue.
 */
import { DiffSaveManager, type SavedAction } from "../saving/DiffSaveManager";
import { decisionsOn, editsOf } from "../saving/decisions";
import type { DiffMemory } from "./diffMemory";
import type { DiffAction, FileStateStore, MessageDiffState } from "./types";

type DiffActions = Pick<
  FileStateStore,
  "applyDiffChunkAction" | "applyFileAction" | "applyMessageAction" | "undoLastAction" | "decisionsSaved"
>;

/**
 * The user's decisions. Those on one message run one after another, since each one starts from the result of the last.
 */
export function createDiffActions(memory: DiffMemory, get: () => FileStateStore): DiffActions {
  const running = new Map<string, Promise<void>>();

  const act = (
    chatId: string,
    messageId: string,
    save: (state: MessageDiffState, projectPath: string) => Promise<SavedAction | undefined>,
  ): Promise<void> => {
    const key = `${chatId}/${messageId}`;
    const work = async () => {
      const projectPath = memory.projectOf(chatId);
      // The host checks a decision against its own record, so this window's edits have to be stored there first.
      await memory.save(chatId);
      const state = get().getDiffStateByMessage(chatId, messageId);
      if (!projectPath || !state) return;
      const saved = await save(state, projectPath);
      // Read again, since a load that ended during the save may have put a new state in the map.
      const current = get().getDiffStateByMessage(chatId, messageId);
      if (!saved || !current) return;
      // An edit that failed to save gets its error and keeps its former `currState`, so it doesn't
      // count as decided.
      const decided = editsOf(saved.action, current.fileDiffs).filter((diff) => {
        diff.saveError = saved.failed.get(diff);
        if (!diff.saveError) diff.currState = decisionsOn(saved.currentStates, diff);
        return !diff.saveError;
      });
      current._actionStack = saved.actionStack;
      memory.changed(chatId, messageId, decided);
      await memory.save(chatId);
    };
    const next = (running.get(key) ?? Promise.resolve()).then(work);
    // Only the queue ignores a failure: the next decision still runs, while the caller gets the
    // rejection through `next`.
    const settled = next.catch(() => {});
    running.set(key, settled);
    // A later decision may have taken over the entry; deleting that one would let another start
    // beside it.
    void settled.then(() => running.get(key) === settled && running.delete(key));
    return next;
  };

  const apply = (action: DiffAction, chatId: string, messageId: string) =>
    act(chatId, messageId, (state, projectPath) =>
      DiffSaveManager.applySaveAction(action, state, projectPath),
    );

  return {
    applyDiffChunkAction: (action, { chatId, messageId, toolCallId }) =>
      apply({ level: "chunkAction", action, toolCallId }, chatId, messageId),
    applyFileAction: (action, { chatId, messageId, toolCallId }) =>
      apply({ level: "fileAction", action, toolCallId }, chatId, messageId),
    applyMessageAction: (action, chatId, messageId) =>
      apply({ level: "messageAction", action }, chatId, messageId),
    undoLastAction: (chatId, messageId) => act(chatId, messageId, DiffSaveManager.undoLastAction),
    decisionsSaved: async (chatId, messageId) => running.get(`${chatId}/${messageId}`),
  };
}
