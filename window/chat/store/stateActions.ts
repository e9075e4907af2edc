/*
 * Changes the state of single chats and keeps the fields derived from it in step. An update builds
 * a new state object, stores it in the map and publishes it if the chat is the active one; the
 * lists of busy chats follow when a flag they depend on was part of the update. Without a chat id
 * the active chat is meant, and without an active chat nothing happens.
 */
import { LogCategory, logger } from "../../core";
import type { ChatAccess } from "./access";
import { type ChatSessionState, createChatState } from "./chatState";
import { reuseEqualList } from "./reuseEqual";
import type { ChatStoreFields, ImageCarouselState } from "./types";

export interface StateActions {
  /** without a chat id, changes the active chat; a field set to undefined is removed */
  updateChatState(partial: Partial<ChatSessionState>, sessionId?: string | null): void;
  setViewMode(mode: ChatSessionState["viewMode"], sessionId?: string | null): void;
  beginContextCompacting(sessionId?: string | null): void;
  endContextCompacting(sessionId?: string | null): void;
  resetContextCompacting(sessionId?: string | null): void;
  setImageCarouselState(state: ImageCarouselState | null): void;
}

/** Lists the chats with a running turn, and those whose last turn failed. */
export function listBusySessions({
  _stateBySession,
  generatingSessionIds,
  errorSessionIds,
}: ChatStoreFields): Pick<ChatStoreFields, "generatingSessionIds" | "errorSessionIds"> {
  // Sorted because the lists are compared item by item. Otherwise a different order in the map
  // would look like a change and redraw the views.
  const idsWith = (flag: "isGenerating" | "hasError") =>
    [..._stateBySession].flatMap(([id, state]) => (state[flag] ? id : [])).sort();
  return {
    generatingSessionIds: reuseEqualList(generatingSessionIds, idsWith("isGenerating")),
    errorSessionIds: reuseEqualList(errorSessionIds, idsWith("hasError")),
  };
}

export function createStateActions(chats: ChatAccess): StateActions {
  const activeUnless = (sessionId: string | null | undefined): string | null =>
    sessionId || chats.get()._activeSessionId;

  function updateChatState(partial: Partial<ChatSessionState>, sessionId?: string | null): void {
    const target = activeUnless(sessionId);
    if (!target) return;
    if (!chats.stateOf(target))
      logger.warn(
        LogCategory.CHAT_STORE,
        `updateChatState: no state slot for session ${target} — seeding DEFAULT_CHAT_STATE so the update is not dropped`,
      );
    // A copy, since the rules below add fields that mustn't appear in the caller's object.
    const patch: Partial<ChatSessionState> = { ...partial };
    // Stops a restore that is still running from overwriting the preset. Null doesn't count as a
    // choice.
    if (partial.mainModelPreset || partial.mergeModelPreset) patch._modelPresetsRestoredOrUserSelected = true;
    if (partial.viewMode === "review") patch.viewMode = "chat";
    // Clearing the error also clears its text, unless the caller passes a text of its own.
    if (partial.hasError === false && !("lastErrorMessage" in partial)) patch.lastErrorMessage = null;

    // Always a new object, so views comparing by identity notice the change. The patch comes last
    // and wins over the current fields.
    const state = withoutAbsent({ ...(chats.stateOf(target) ?? createChatState()), ...patch });
    chats.get()._stateBySession.set(target, state);
    // Comes after the map is updated, because the busy lists are computed from the map and would
    // otherwise show the old flags.
    chats.publish({
      ...(chats.isActive(target) && { chatState: state }),
      ...(("isGenerating" in partial || "hasError" in partial) && listBusySessions(chats.get())),
    });
  }

  function setCompactingCount(sessionId: string | null | undefined, next: (count: number) => number): void {
    const target = activeUnless(sessionId);
    if (!target) return;
    // Counts overlapping compactions: after two begins and one end the count is 1 and the flag
    // stays true.
    const { contextCompactingCount = 0, contextCompacting = false } = chats.stateOf(target) ?? {};
    const count = next(contextCompactingCount);
    // Skips an update that would change nothing. If the flag is set while the count is 0, it goes
    // on and clears the flag.
    if (count === 0 && contextCompactingCount === 0 && !contextCompacting) return;
    chats.patchState(target, { contextCompactingCount: count, contextCompacting: count > 0 });
  }

  return {
    updateChatState,
    setViewMode: (viewMode, sessionId) => {
      const target = activeUnless(sessionId);
      if (target && chats.stateOf(target)) chats.patchState(target, { viewMode });
    },
    beginContextCompacting: (sessionId) => setCompactingCount(sessionId, (count) => count + 1),
    // An end without a begin stays at 0, since a negative count would swallow the next begin.
    endContextCompacting: (sessionId) => setCompactingCount(sessionId, (count) => Math.max(0, count - 1)),
    resetContextCompacting: (sessionId) => setCompactingCount(sessionId, () => 0),
    setImageCarouselState: (state) => chats.publish({ imageCarouselState: state && { ...state } }),
  };
}

/**
 * Returns the same object if no field is undefined. Otherwise it builds one without those keys, so
 * that `in` checks don't find them.
 */
function withoutAbsent(state: ChatSessionState): ChatSessionState {
  const fields = Object.entries(state);
  return fields.every(([, value]) => value !== undefined)
    ? state
    : (Object.fromEntries(fields.filter(([, value]) => value !== undefined)) as unknown as ChatSessionState);
}
