import type { StoreApi } from "zustand";
import type { FileDiffChanges } from "../../../contract";
import { chatPersistence, chatStore } from "../../chat";
import { removeStaleDiffs } from "./chatDiffs";
import {
  type ChatDiffs,
  EDIT_DESCRIPTION_PLACEHOLDER,
  type FileDiff,
  type FileDiffId,
  type FileStateStore,
  type MessageDiffState,
} from "./types";

interface Load {
  done: Promise<void>;
  /** messages with edits that the host doesn't have yet, so the loaded edits don't replace them */
  changed: Set<string>;
  /** edits made during the load; they replace older loaded edits of the same files */
  superseding: FileDiffId[];
}

/** Keeps the chats' edits in memory, and loads them from the host and saves them there. */
export interface DiffMemory {
  projectOf(chatId: string, fallback?: string | null): string | null;
  /** the chat's edits; creates an empty map if there are none */
  obtain(chatId: string): ChatDiffs;
  /**
   * Notes that a message's edits have changed: redraws the views, keeps a running load from replacing the message, and
   * marks the edits to be saved. Without `diffs`, the whole message is saved.
   */
  changed(chatId: string, messageId: string, diffs?: readonly FileDiff[]): void;
  dropStale(diffId: FileDiffId): void;
  load(chatId: string, projectPath?: string | null): Promise<void>;
  /** loads the edits again after another window has decided on some of them */
  follow(chatId: string): Promise<void>;
  /** stores what has changed; if that fails, the edits stay in memory and go with the next write */
  save(chatId: string): Promise<void>;
  forget(chatId: string): void;
}

export function createDiffMemory({ getState, setState }: StoreApi<FileStateStore>): DiffMemory {
  const loads = new Map<string, Load>();
  const loaded = new Set<string>();
  /** what still has to be saved: by message, its changed edits, or undefined for the whole message */
  const unsaved = new Map<string, Map<string, Set<FileDiff> | undefined>>();
  const saves = new Map<string, Promise<unknown>>();

  const toSave = (chatId: string, messageId: string, diffs?: readonly FileDiff[]) => {
    const messages = unsaved.get(chatId) ?? new Map<string, Set<FileDiff> | undefined>();
    unsaved.set(chatId, messages);
    const known = messages.has(messageId) ? messages.get(messageId) : new Set<FileDiff>();
    messages.set(messageId, known && diffs && new Set([...known, ...diffs]));
  };

  function takeUnsaved(chatId: string): FileDiffChanges | undefined {
    const messages = unsaved.get(chatId);
    if (!messages) return undefined;
    unsaved.delete(chatId);
    const states = getState()._chatToDiffMap.get(chatId);
    const changes = [...messages].map(([messageId, diffs]) => {
      const state = states?.get(messageId);
      if (!state || !diffs) return [messageId, state ? { ...state, isWhole: true } : null] as const;
      return [messageId, { ...state, fileDiffs: state.fileDiffs.filter((diff) => diffs.has(diff)) }] as const;
    });
    return Object.fromEntries(changes);
  }

  const tellViews = () => setState(({ _version }) => ({ _version: _version + 1 }));
  const markLoading = () => setState({ _loadingChatIds: new Set(loads.keys()) });

  const memory: DiffMemory = {
    projectOf: (chatId, fallback = getState()._currentPath) =>
      chatStore.getState().getSessionProject(chatId) || fallback || null,

    obtain: (chatId) => {
      const chats = getState()._chatToDiffMap;
      const diffs = chats.get(chatId) ?? new Map();
      chats.set(chatId, diffs);
      return diffs;
    },

    changed: (chatId, messageId, diffs) => {
      if (!diffs || diffs.length) {
        loads.get(chatId)?.changed.add(messageId);
        toSave(chatId, messageId, diffs);
      }
      tellViews();
    },

    dropStale: (diffId) => {
      loads.get(diffId.chatId)?.superseding.push(diffId);
      for (const messageId of removeStaleDiffs(memory.obtain(diffId.chatId), diffId))
        toSave(diffId.chatId, messageId);
    },

    load: (chatId, projectPath) => {
      const running = loads.get(chatId);
      const project = memory.projectOf(chatId, projectPath || undefined);
      if (running || !project) return running?.done ?? Promise.resolve();
      memory.obtain(chatId);
      const load: Load = {
        done: Promise.resolve(),
        changed: new Set(unsaved.get(chatId)?.keys()),
        superseding: [],
      };
      loads.set(chatId, load);
      markLoading();
      const end = (stored?: Record<string, unknown>) => {
        if (loads.get(chatId) !== load) return;
        loads.delete(chatId);
        loaded.add(chatId);
        if (stored) {
          const diffs = join(stored, memory.obtain(chatId), load);
          getState()._chatToDiffMap.set(chatId, diffs);
          for (const diffId of load.superseding)
            for (const messageId of removeStaleDiffs(diffs, diffId)) toSave(chatId, messageId);
        }
        markLoading();
        tellViews();
      };
      load.done = Promise.resolve(saves.get(chatId))
        .then(() => chatPersistence.loadFileDiffsForPath(project, chatId))
        .then(end, () => end());
      return load.done;
    },

    follow: async (chatId) => {
      if (!loaded.has(chatId)) return;
      // A load that is already running may have read the edits before the other window's decision.
      await loads.get(chatId)?.done;
      await memory.load(chatId);
    },

    save: async (chatId) => {
      const project = memory.projectOf(chatId);
      if (!project) return;
      // The stored edits are loaded first, since they may include some that this window hasn't seen.
      await (loaded.has(chatId) ? loads.get(chatId)?.done : memory.load(chatId));
      // Changes during a write are saved by the next one.
      while (saves.has(chatId)) await saves.get(chatId);
      const changes = takeUnsaved(chatId);
      if (!changes) return;
      const save = chatPersistence
        .saveFileDiffsForPath(project, chatId, changes)
        .catch(() => {
          for (const messageId of Object.keys(changes)) toSave(chatId, messageId);
        })
        .finally(() => saves.delete(chatId));
      saves.set(chatId, save);
      await save;
    },

    forget: (chatId) => {
      getState()._chatToDiffMap.delete(chatId);
      loads.delete(chatId);
      loaded.delete(chatId);
      unsaved.delete(chatId);
      saves.delete(chatId);
      markLoading();
    },
  };
  return memory;
}

const isMessageState = (value: unknown): value is MessageDiffState =>
  Array.isArray((value as MessageDiffState | null)?.fileDiffs);

const isUnfinished = ({ status }: FileDiff) => status === "streaming" || status === "merging";
const isUndescribed = (diff: FileDiff) => diff.fileEditDescription === EDIT_DESCRIPTION_PLACEHOLDER;

function join(stored: Record<string, unknown>, held: ChatDiffs, { changed }: Load): ChatDiffs {
  const diffs: ChatDiffs = new Map();
  for (const [messageId, state] of Object.entries(stored))
    if (isMessageState(state)) diffs.set(messageId, { ...state, _actionStack: state._actionStack ?? [] });
  // Edits and descriptions that were cut off by a stop or reload count as ended, unless this window still works on them.
  for (const [messageId, { fileDiffs }] of diffs) {
    const own = held.get(messageId)?.fileDiffs ?? [];
    if (!own.some(isUnfinished))
      for (const diff of fileDiffs.filter(isUnfinished)) diff.status = "early-exit";
    if (!own.some(isUndescribed))
      for (const diff of fileDiffs.filter(isUndescribed)) diff.fileEditDescription = "";
  }
  for (const messageId of changed) {
    const state = held.get(messageId);
    if (state) diffs.set(messageId, state);
    else diffs.delete(messageId);
  }
  return diffs;
}
