/*
 * Answers the chat channels of a simulated connection from one map of snapshots, which each call
 * of `answerChats` creates for itself. Writes go through `store`, which replaces the snapshot and
 * raises its revision by one. The returned functions work on the same map without a revision
 * check, so a test can set up a chat or make the revision that its client holds outdated.
 * Importing this module also runs `standAlone`.
 */
import {
  type AppendConversationNodeRequest,
  type ChatMessage,
  type ConversationSnapshot,
  STALE_REVISION,
} from "../../../contract";
import { standAlone } from "./standAlone";

standAlone();

/** The functions of the simulated connection that are needed here. */
interface Answering {
  answer(channel: string, handler: (...args: never[]) => unknown): void;
}

/**
 * Serves as the history of every chat that has nothing stored, so a first commit must send
 * revision 0.
 */
const EMPTY: ConversationSnapshot = { messages: [], activeBranchPath: [], revision: 0 };

/** Stores conversations for tests as the host does, with revision numbers, and adds new messages to the tree. */
export function answerChats(transport: Answering) {
  const histories = new Map<string, ConversationSnapshot>();
  const historyOf = (chatId: string) => histories.get(chatId) ?? EMPTY;

  function store(chatId: string, messages: ChatMessage[], activeBranchPath: string[]): ConversationSnapshot {
    // The old revision is read before the map is changed, so a chat's first snapshot gets 1 and
    // its next one 2.
    const snapshot = { messages, activeBranchPath, revision: historyOf(chatId).revision + 1 };
    histories.set(chatId, snapshot);
    return snapshot;
  }

  // Unlike a commit, this needs no revision, because it adds to whatever is stored now.
  function append({ chatId, message }: AppendConversationNodeRequest): ConversationSnapshot {
    const { messages, activeBranchPath } = historyOf(chatId);
    // A compact message ignores its own `parent_id` and follows the last message of the active
    // path, or becomes a root if the path is empty.
    const parentId = message.isCompact ? (activeBranchPath.at(-1) ?? null) : message.parent_id;
    // The parent is copied and not changed, so snapshots that were returned earlier keep their old
    // `children_id`.
    const joined = messages.map((held) =>
      held.id === parentId ? { ...held, children_id: [...held.children_id, message.id] } : held,
    );
    // The path is cut after the parent: with the path a, b, c and the parent a, the depth is 1 and
    // the new path is a, new. A root has depth 0 and starts a new path.
    const depth = parentId ? activeBranchPath.indexOf(parentId) + 1 : 0;
    return store(
      chatId,
      [...joined, { ...message, parent_id: parentId }],
      [...activeBranchPath.slice(0, depth), message.id],
    );
  }

  transport.answer("chat:get-conversation-history", (_project: string, chatId: string) => historyOf(chatId));
  transport.answer(
    "chat:commit-conversation-history",
    (_project: string, chatId: string, messages: ChatMessage[], path: string[], revision: number) => {
      // Of two commits that send the same revision, the second fails here, since the first has
      // already raised it.
      if (revision !== historyOf(chatId).revision) throw new Error(STALE_REVISION);
      return store(chatId, messages, path);
    },
  );
  transport.answer("chat:append-conversation-node", append);
  transport.answer("chat:release-turn", () => undefined);
  for (const channel of ["save-branch-selections", "save-selected-paths", "save-model-config", "rename-chat"])
    transport.answer(`chat:${channel}`, () => true);

  return {
    historyOf,
    /** simulates a change by another window */
    change: (chatId: string, edit: (message: ChatMessage) => ChatMessage) =>
      store(chatId, historyOf(chatId).messages.map(edit), historyOf(chatId).activeBranchPath),
    seed: (chatId: string, messages: ChatMessage[], activeBranchPath: string[]) =>
      store(chatId, messages, activeBranchPath),
  };
}

/** Builds a message for tests. */
export function message(
  id: string,
  parentId: string | null,
  fields: Partial<ChatMessage> & { text?: string } = {},
): ChatMessage {
  // The text defaults to the id, so tests can recognise a message by either. What is left in
  // `rest` is spread last and replaces the defaults below, even a whole `messageData`.
  const { text = id, isUser = true, ...rest } = fields;
  const messageData = isUser
    ? { variants: { original: { text, createdAt: new Date(0) } }, images: [] }
    : {
        processingTime: 0,
        responseContent: [{ type: "raw_text" as const, content: text }],
        isStreaming: false,
      };
  return {
    id,
    format_ver: "v2",
    parent_id: parentId,
    children_id: [],
    isUser,
    timestamp: new Date(0),
    messageData,
    ...rest,
  };
}
