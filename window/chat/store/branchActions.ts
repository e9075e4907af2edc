/*
 * Reads and switches the shown branch of a chat's message tree. The readers start from a path of
 * ids, which they turn into messages or filter down to the shown ones. Navigating and cycling both
 * end in `selectBranch`: it publishes the new selection, saves it, has the path built from it,
 * stores that path and only then shows it. If one of these steps fails, the selections return to
 * the path still shown.
 */
import type { ChatMessage } from "../../../contract";
import { LogCategory, logger } from "../../core";
import { computeActiveBranchPath, existingChildren, selectionsOfPath } from "../messages/branches";
import { copyMessage } from "../messages/copyMessage";
import { isCompactMessage, isUserMessage } from "../messages/messageKinds";
import { findMessage } from "../messages/messageList";
import { chatPersistence } from "../persistence/chatPersistence";
import { createChatState } from "./chatState";
import type { StoreParts } from "./parts";
import { reuseEqualList } from "./reuseEqual";

/** Reads and changes the shown path through the message tree. */
export interface BranchActions {
  /** without summaries and hidden user messages; returns the same list until its content changes */
  getVisibleMessageIds(sessionId: string): string[];
  /** the store's own messages, including summaries and hidden ones; don't change them */
  getBranchMessages(sessionId: string): ChatMessage[];
  /** copies of the messages that `getBranchMessages` returns */
  getVisibleMessages(sessionId: string): ChatMessage[];
  getVisibleLeafMessageId(sessionId: string): string | null;
  /**
   * Unlike `getVisibleLeafMessageId`, this can return a summary or a hidden message if the stored
   * path ends in one.
   */
  getActiveBranchLeafMessageId(sessionId: string): string | null;
  updateActiveBranchPath(sessionId: string, path: string[]): void;
  navigateToBranch(sessionId: string, parentId: string, childId: string): Promise<void>;
  cycleBranch(sessionId: string, parentId: string, direction: "next" | "prev"): Promise<void>;
  /** removes selections that don't match the message tree */
  validateAndApplyBranchSelections(sessionId: string): void;
}

const isShown = (message: ChatMessage | undefined): boolean =>
  message !== undefined &&
  !isCompactMessage(message) &&
  !(isUserMessage(message) && message.messageData.isHidden);

export function createBranchActions({ chats, history }: StoreParts): BranchActions {
  // The last list returned for each chat. Reusing it while the ids are equal keeps a view's
  // selector from seeing a new array at each read.
  const visibleIds = new Map<string, string[]>();

  /** The host determines the path. Before its history is loaded, the path follows from the selections. */
  function visiblePath(sessionId: string): string[] {
    const { historyRevision, activeBranchPath, branchSelections } = chats.stateOf(sessionId) ?? {};
    return historyRevision !== undefined && activeBranchPath
      ? activeBranchPath
      : computeActiveBranchPath(chats.messagesOf(sessionId) ?? [], branchSelections);
  }

  function messagesAlong(sessionId: string, path: readonly string[]): ChatMessage[] {
    const messages = chats.messagesOf(sessionId) ?? [];
    return path.flatMap((id) => findMessage(messages, id) ?? []);
  }

  const getBranchMessages = (sessionId: string) => messagesAlong(sessionId, visiblePath(sessionId));

  function ensureState(sessionId: string): void {
    // Changes the map in place without publishing, so that a read doesn't notify the store's
    // subscribers.
    if (!chats.stateOf(sessionId)) chats.get()._stateBySession.set(sessionId, createChatState());
  }

  function getVisibleMessageIds(sessionId: string): string[] {
    const ids = visiblePath(sessionId).filter((id) => isShown(chats.findMessage(sessionId, id)));
    const stable = reuseEqualList(visibleIds.get(sessionId), ids);
    // Reading a chat that has no message list drops its cached ids, so they don't outlive the
    // chat's messages.
    if (chats.messagesOf(sessionId)) visibleIds.set(sessionId, stable);
    else visibleIds.delete(sessionId);
    return stable;
  }

  const getVisibleLeafMessageId = (sessionId: string) =>
    visiblePath(sessionId).findLast((id) => isShown(chats.findMessage(sessionId, id))) ?? null;

  async function selectBranch(sessionId: string, parentId: string, childId: string): Promise<void> {
    const selections = { ...chats.stateOf(sessionId)?.branchSelections, [parentId]: childId };
    // The selection changes before the first await, so a quick second click on `cycleBranch`
    // counts from it. The host's path, once loaded, still determines what is shown until
    // `updateActiveBranchPath` runs.
    chats.patchState(sessionId, { branchSelections: selections });
    const projectPath = chats.get().getSessionProject(sessionId);
    if (!projectPath) return;
    try {
      await chatPersistence.saveBranchSelectionsForPath(projectPath, sessionId, selections);
      const after = await chatPersistence.buildActiveBranchPathForPath(projectPath, sessionId, selections);
      // The path is read only now, since an earlier click may have changed it meanwhile.
      const { activeBranchPath: before = [] } = chats.stateOf(sessionId) ?? {};
      // Stored before it is shown: if saving throws, the window keeps the old path. The empty
      // lists mean that no message changes.
      await history.beginChange(sessionId, []).save([], { activePath: { before, after } });
      updateActiveBranchPath(sessionId, after);
    } catch (error) {
      // The old branch is still shown, so the next click must start from it.
      const state = chats.stateOf(sessionId);
      // The chat's state may be gone after the awaits, and `patchState` would create a new one.
      // Selections away from the shown path are kept.
      if (state)
        chats.patchState(sessionId, {
          branchSelections: { ...state.branchSelections, ...selectionsOfPath(state.activeBranchPath ?? []) },
        });
      logger.info(
        LogCategory.CHAT_STORE,
        "A branch change of chat {} wasn't stored: {}",
        sessionId,
        String(error),
      );
    }
  }

  function updateActiveBranchPath(sessionId: string, path: string[]): void {
    if (chats.stateOf(sessionId)) chats.patchState(sessionId, { activeBranchPath: [...path] });
  }

  return {
    getVisibleMessageIds,
    getBranchMessages,
    getVisibleMessages: (sessionId) => {
      if (!chats.messagesOf(sessionId)?.length) return [];
      ensureState(sessionId);
      return getBranchMessages(sessionId).map(copyMessage);
    },
    getVisibleLeafMessageId,
    // The path's last id counts only while its message is loaded; otherwise the last shown message
    // is used.
    getActiveBranchLeafMessageId: (sessionId) =>
      chats.findMessage(sessionId, chats.stateOf(sessionId)?.activeBranchPath?.at(-1))?.id ??
      getVisibleLeafMessageId(sessionId),
    updateActiveBranchPath,

    navigateToBranch: selectBranch,

    cycleBranch: async (sessionId, parentId, direction) => {
      const parent = chats.findMessage(sessionId, parentId);
      if (!parent) return;
      const siblings = existingChildren(chats.messagesOf(sessionId) ?? [], parent).map(({ id }) => id);
      if (siblings.length < 2) return;
      // Without an entry the last child is the one shown, so counting starts there.
      const selected = chats.stateOf(sessionId)?.branchSelections[parentId] ?? siblings.at(-1);
      const index = siblings.indexOf(selected as string) + (direction === "next" ? 1 : -1);
      // Adding the length wraps both ways: of three siblings, "next" from index 2 gives (3 + 3) %
      // 3 = 0, and "prev" from 0 gives (-1 + 3) % 3 = 2.
      const next = siblings[(index + siblings.length) % siblings.length];
      await selectBranch(sessionId, parentId, next);
    },

    validateAndApplyBranchSelections: (sessionId) => {
      const messages = chats.messagesOf(sessionId);
      const selections = Object.entries(chats.stateOf(sessionId)?.branchSelections ?? {});
      if (!messages?.length || selections.length === 0) return;
      const valid = selections.filter(([parentId, childId]) =>
        findMessage(messages, parentId)?.children_id.includes(childId),
      );
      // Patches only if an entry was dropped, which spares subscribers a needless update.
      if (valid.length < selections.length)
        chats.patchState(sessionId, { branchSelections: Object.fromEntries(valid) });
    },
  };
}
