import type {
  AppendConversationNodeRequest,
  ChatMessage,
  ConversationSnapshot,
  HistoryUpdate,
} from "../../contract";
import { STALE_REVISION } from "../../contract";
import { applyChange, type ValueChange } from "../../contract/valueChange";
import type { Caller, RequestHandlers } from "../channels";
import { appendNode } from "./history/appendNode";
import type { HistoryEdit } from "./history/history";
import type { HistoryContent } from "./history/historyFile";
import { checkLineage, pathForSelections } from "./history/lineage";
import { packHistory } from "./history/packHistory";
import type { OpenChats } from "./openChats";

/** The message history of a chat: read, extended by one message, or changed under its revision. */
export function historyChannels(chats: OpenChats) {
  const append = (by: Caller, request: AppendConversationNodeRequest) =>
    chats.edit(request.projectPath, request.chatId, (now) => appendNode(now, request), by);

  const commit = (
    by: Caller,
    project: string,
    chatId: string,
    revision: number,
    next: (now: ConversationSnapshot) => HistoryContent & { change?: ValueChange },
  ) =>
    chats.edit(
      project,
      chatId,
      (now) => {
        if (revision !== now.revision)
          throw new Error(`${STALE_REVISION}: ${revision} was sent, ${now.revision} is stored.`);
        const content = next(now);
        checkLineage(content);
        return content;
      },
      by,
    );

  /** Changes that come without a revision, from callers that don't know about revisions. */
  const replace = async (by: Caller, project: string, chatId: string, next: HistoryEdit) => {
    await chats.edit(project, chatId, next, by);
    return true;
  };

  const requests = {
    "chat:get-conversation-history": async (_caller, project, chatId) =>
      packHistory(await chats.history(project, chatId)),
    "chat:commit-conversation-history": async (caller, project, chatId, messages, path, revision) =>
      packHistory(
        await commit(caller, project, chatId, revision, () => ({ messages, activeBranchPath: path })),
      ),
    "chat:append-conversation-node": async (caller, request) => packHistory(await append(caller, request)),

    "history:read": async (_caller, project, chatId, known) =>
      historyUpdate(chats, project, chatId, await chats.history(project, chatId), known),
    "history:commit": async (caller, project, chatId, change, revision) => {
      const history = await commit(caller, project, chatId, revision, ({ activeBranchPath, messages }) => ({
        ...(applyChange({ activeBranchPath, messages }, change) as HistoryContent),
        change,
      }));
      const update = await historyUpdate(chats, project, chatId, history, revision);
      const isAsSent = "changes" in update && update.changes.length === 1 && update.changes[0] === change;
      return isAsSent ? history.revision : update;
    },
    "history:append": async (caller, request, known) =>
      historyUpdate(chats, request.projectPath, request.chatId, await append(caller, request), known),

    "chat:flush-messages": (_caller, project, chatId) => chats.flush(project, chatId),
    "chat:flush-all-messages": (_caller, project) => chats.flushAll(project),

    "chat:get-chat-messages": async (_caller, project, chatId) =>
      (await packHistory(await chats.history(project, chatId))).messages,
    "chat:save-chat-messages": (caller, project, chatId, messages) =>
      replace(caller, project, chatId, (now) => ({
        messages,
        activeBranchPath: pathForSelections({ ...now, messages }, selectionsOn(now.activeBranchPath)),
      })),
    "chat:save-chat-messages-with-active-path": (caller, project, chatId, messages, activeBranchPath) =>
      replace(caller, project, chatId, () => {
        checkLineage({ messages, activeBranchPath });
        return { messages, activeBranchPath };
      }),
    "chat:append-message": async (caller, project, chatId, message) => {
      await replace(
        caller,
        project,
        chatId,
        (now) => appendNode(now, { message }) ?? withMessage(now, message),
      );
    },
    "chat:clear-chat-history": (caller, project, chatId) =>
      replace(caller, project, chatId, (now) =>
        now.messages.length ? { messages: [], activeBranchPath: [] } : undefined,
      ),
    "chat:get-active-branch-path": async (_caller, project, chatId) =>
      (await chats.history(project, chatId)).activeBranchPath,
    "chat:build-active-branch-path": async (_caller, project, chatId, selections) =>
      pathForSelections(await chats.history(project, chatId), selections),
  } satisfies Partial<RequestHandlers>;
  return requests;
}

/** What a window that knows a revision needs to get to `history`. */
export async function historyUpdate(
  chats: OpenChats,
  project: string,
  chatId: string,
  history: ConversationSnapshot,
  known?: number,
): Promise<HistoryUpdate> {
  const changes =
    known === undefined
      ? undefined
      : await chats.withHistory(project, chatId, async (open) => open.changesUpTo(history, known));
  return changes ? { revision: history.revision, changes } : { history: await packHistory(history) };
}

/** Each message of a path with the one that follows it. */
const selectionsOn = (path: string[]): Record<string, string> =>
  Object.fromEntries(path.slice(1).map((id, index) => [path[index], id]));

const withMessage = (now: ConversationSnapshot, message: ChatMessage): HistoryContent => ({
  ...now,
  messages: now.messages.map((other) => (other.id === message.id ? message : other)),
});
