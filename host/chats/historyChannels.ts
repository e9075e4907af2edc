/*
 * Answers the windows' requests to read, replace, extend and clear chat histories. Reads take the
 * state from `chats.state`, while each change is a function from the present state to the next
 * one, handed to `chats.edit`. Changes sent with a revision go through `commit`, which compares it
 * and checks the lineage, and the others go through `replace` or `append` without that comparison.
 * Depending on the channel, the answer is the whole history, a part of it, the new revision,
 * `true`, or an update that holds just what the window lacks.
 */
import {
  type AppendConversationNodeRequest,
  type ChatMessage,
  type HistoryUpdate,
  STALE_REVISION,
  type UserMessageData,
} from "../../contract";
import type { Caller, RequestHandlers } from "../channels";
import { inProject } from "../channels/inProject";
import { Ready, type Sendable } from "../channels/packParts";
import type { KnownProjects, Project } from "../storage/knownProjects";
import { appendNode } from "./history/appendNode";
import type { HistoryEdit } from "./history/history";
import {
  applyHistoryChange,
  type HistoryContent,
  type HistoryState,
  linesOf,
  toAnswer,
} from "./history/historyState";
import { checkLineage, pathForSelections, selectionsOn } from "./history/lineage";
import { StoredMessage } from "./history/storedMessage";
import type { OpenChats } from "./openChats";

export function historyChannels(chats: OpenChats, known: KnownProjects) {
  const append = async (by: Caller, request: AppendConversationNodeRequest) => {
    const { projectPath, chatId, message } = request;
    // A compact message is stored without a turn token, even if the request carries one.
    const turnToken = message.isCompact ? undefined : request.token;
    const add: HistoryEdit = (now) => appendNode(now, request);
    const history = await chats.edit(known.at(projectPath), chatId, add, by, turnToken);
    // This runs only after the edit has succeeded. If the edit throws, the unsent copy stays, so
    // the user's text isn't lost. The answer doesn't wait for the copy's removal.
    if (message.isUser) {
      const { sentAs } = message.messageData as UserMessageData;
      // Until a message is stored in its chat, a copy is kept among the unsent messages. This removes the copy. If that
      // fails, `findDrafts` removes it later.
      if (sentAs) chats.unsent.drop(chatId, sentAs).catch(() => {});
    }
    return history;
  };

  /**
   * Changes a history. Vantre's window sends the number of the revision that it has seen. If the history has changed
   * since, the window's change is refused.
   */
  const commit = (by: Caller, project: Project, chatId: string, revision: number, edit: HistoryEdit) => {
    // The comparison is made inside the edit, against the state that the edit is given, and not
    // against one that was read earlier. If a window sends 7 while `now.revision` is 8, this
    // throws before `edit` runs.
    const checked: HistoryEdit = (now) => {
      if (revision !== now.revision)
        throw new Error(`${STALE_REVISION}: ${revision} was sent, ${now.revision} is stored.`);
      const next = edit(now);
      // An edit that returns nothing has no new state to check. The result of `checkLineage` isn't
      // used, so it can refuse a change only by throwing.
      if (next) checkLineage(next);
      return next;
    };
    return chats.edit(project, chatId, checked, by);
  };

  /** Changes a history without checking its revision, for channels whose callers don't send one. */
  const replace = async (by: Caller, project: Project, chatId: string, next: HistoryEdit) => {
    // The edited history isn't passed on. Callers get `true` whenever the edit didn't throw, even
    // if it returned nothing, as when an empty history is cleared.
    await chats.edit(project, chatId, next, by);
    return true;
  };

  const requests = inProject(known, {
    "chat:get-conversation-history": async (_caller, project, chatId) =>
      toAnswer(await chats.state(project, chatId)),
    "chat:commit-conversation-history": async (caller, project, chatId, messages, path, revision) =>
      toAnswer(await commit(caller, project, chatId, revision, () => contentOf(messages, path))),
    "history:read": async (_caller, project, chatId, revision) =>
      historyUpdate(chats, project, chatId, await chats.state(project, chatId), revision),
    "history:commit": async (caller, project, chatId, change, revision) => {
      // A change can refer to messages by their position, so it fits only the revision for which
      // it was made, which `commit` has compared by then. It's handed on beside the state that it
      // produces, since `toStoredChange` uses a difference in this form to avoid comparing
      // messages again.
      const changed: HistoryEdit = (now) => ({ ...applyHistoryChange(now, change), change });
      return (await commit(caller, project, chatId, revision, changed)).revision;
    },
    "chat:flush-messages": (_caller, project, chatId) => chats.flush(project, chatId),
    "chat:flush-all-messages": (_caller, project) => chats.flushAll(project),

    "chat:get-chat-messages": async (_caller, project, chatId) =>
      (await toAnswer(await chats.state(project, chatId))).messages,
    "chat:save-chat-messages": (caller, project, chatId, messages) =>
      replace(caller, project, chatId, (now) => {
        const content = contentOf(messages, now.activeBranchPath);
        // The caller sends messages but no path, and the old path may name ids that the new list
        // lacks. So only the choices made on the old path are kept, and the path is built anew
        // from the new messages.
        return {
          ...content,
          activeBranchPath: pathForSelections(content, selectionsOn(now.activeBranchPath)),
        };
      }),
    "chat:save-chat-messages-with-active-path": (caller, project, chatId, messages, path) =>
      replace(caller, project, chatId, () => {
        const content = contentOf(messages, path);
        // `replace` doesn't check the lineage as `commit` does, and here both the messages and the
        // path come from the caller.
        checkLineage(content);
        return content;
      }),
    "chat:append-message": async (caller, project, chatId, message) => {
      // If `appendNode` returns nothing, the message replaces the stored one with the same id
      // instead.
      await replace(
        caller,
        project,
        chatId,
        (now) => appendNode(now, { message }) ?? withMessage(now, message),
      );
    },
    "chat:clear-chat-history": (caller, project, chatId) =>
      replace(caller, project, chatId, (now) => (now.messages.length ? contentOf([], []) : undefined)),
    "chat:get-active-branch-path": async (_caller, project, chatId) =>
      (await chats.state(project, chatId)).activeBranchPath,
    "chat:build-active-branch-path": async (_caller, project, chatId, selections) =>
      pathForSelections(await chats.state(project, chatId), selections),
  });
  // These two stand outside `inProject` because their project's path is a field of the request,
  // and is looked up with `known.at`.
  return {
    ...requests,
    "chat:append-conversation-node": async (caller, request) => toAnswer(await append(caller, request)),
    "history:append": async (caller, request, revision) =>
      historyUpdate(
        chats,
        known.at(request.projectPath),
        request.chatId,
        await append(caller, request),
        revision,
      ),
  } satisfies Partial<RequestHandlers>;
}

/**
 * Returns the changes since revision `known`, which the calling window has. If the window has no revision yet, or if
 * these changes are no longer remembered, returns the whole history.
 */
export async function historyUpdate(
  chats: OpenChats,
  project: Project,
  chatId: string,
  history: HistoryState,
  known?: number,
): Promise<Sendable<HistoryUpdate>> {
  // The comparison is with `undefined`, so that revision 0 still counts as known. The changes are
  // asked for up to `history`, so they end at the revision that is returned with them, even if the
  // chat has changed meanwhile.
  const changes =
    known === undefined
      ? undefined
      : await chats.withHistory(project, chatId, async (open) => open.changesUpTo(history, known));
  const { revision, activeBranchPath } = history;
  // An empty list is truthy, so it's sent as an update without changes and doesn't lead to the
  // whole history.
  if (changes) return { revision, changes };
  return { revision, activeBranchPath, lines: new Ready(await linesOf(history), "bytes") };
}

const contentOf = (messages: ChatMessage[], activeBranchPath: string[]): HistoryContent => ({
  messages: messages.map(StoredMessage.of),
  activeBranchPath,
});

/**
 * The message is replaced whole, including its `children_id`, but keeps its position in the list.
 * If no message has this id, the list keeps its content.
 */
const withMessage = (now: HistoryState, message: ChatMessage): HistoryContent => ({
  ...now,
  messages: now.messages.map((other) => (other.id === message.id ? StoredMessage.of(message) : other)),
});
