/*
 * Wraps a transport so that four requests about chat histories work with a copy kept for each
 * chat. `ask` sends the revision of the copy along, and `commit` sends only the difference from
 * it. Both pass the outcome to `keep`, which builds the whole history and stores it as the base
 * for the next request. Other channels go straight to the wrapped transport.
 */
import type {
  AppendConversationNodeRequest,
  ChatMessage,
  ConversationSnapshot,
  HistoryUpdate,
  TurnReservation,
} from "../../contract";
import { applyChange, changeBetween } from "../../contract/valueChange";
import { readJsonLines } from "../../contract/wire";
import { inSteps } from "./inSteps";
import type { Transport } from "./transport";

/** The number of chats whose last history is kept. The most recently used ones stay. */
const KEPT_CHATS = 12;

type Content = Pick<ConversationSnapshot, "activeBranchPath" | "messages">;

/**
 * Makes requests for histories transfer only the changes since the window's last copy. Callers still pass and
 * get whole histories. Unchanged messages are the same objects in each history, so they must never be
 * modified.
 */
export function withHistoryCopies(transport: Transport): Transport {
  // The order of the keys is the order of use, with the least recently used chat first.
  const copies = new Map<string, ConversationSnapshot>();

  async function ask(
    project: string,
    chatId: string,
    channel: string,
    argsFor: (known: number | undefined) => unknown[],
  ): Promise<ConversationSnapshot> {
    // A path can't contain `\0`, so two different pairs never share a key.
    const key = `${project}\0${chatId}`;
    const base = copies.get(key);
    // `base` is taken before the request, since the changes in the answer start from the revision
    // sent here. Another request may replace the stored copy meanwhile.
    const update = (await transport.invoke(channel, ...argsFor(base?.revision))) as HistoryUpdate;
    return keep(key, base, update);
  }

  async function keep(
    key: string,
    base: ConversationSnapshot | undefined,
    update: HistoryUpdate,
  ): Promise<ConversationSnapshot> {
    // Lines replace the whole content, while changes are applied to the base one after another. An
    // empty list of changes leaves the base's content as it is.
    const content =
      "lines" in update
        ? { activeBranchPath: update.activeBranchPath, messages: await inSteps(readMessages(update.lines)) }
        : (update.changes.reduce(applyChange, contentOf(base)) as Content);
    const history = { ...content, revision: update.revision };
    // Looked up again because requests can overlap. If revision 5 was stored while the answer with
    // 4 was under way, 5 stays, but this caller still gets 4. If the base is still stored, it is
    // replaced whatever the revisions are.
    const newer = copies.get(key);
    if (!newer || newer === base || newer.revision <= history.revision) {
      // Setting an existing key would keep its old place, so it is deleted first to move to the
      // end.
      copies.delete(key);
      copies.set(key, history);
      // With 13 chats this removes the first one, with 12 or fewer none.
      for (const oldest of [...copies.keys()].slice(0, -KEPT_CHATS)) copies.delete(oldest);
    }
    return history;
  }

  async function commit(
    project: string,
    chatId: string,
    messages: ChatMessage[],
    activeBranchPath: string[],
    revision: number,
  ): Promise<unknown> {
    const key = `${project}\0${chatId}`;
    const base = copies.get(key);
    // A difference from another revision would be wrong on the host, so everything is sent. The
    // stored copy stays as it was.
    if (base?.revision !== revision)
      return transport.invoke(COMMIT, project, chatId, messages, activeBranchPath, revision);
    // Even without a difference an empty change is sent, since the host's answer gives the
    // revision.
    const found = changeBetween(contentOf(base), { activeBranchPath, messages }) ?? { fields: {} };
    // Must happen before the request is awaited, as the caller can run in the meantime.
    const change = copyOf(found);
    const next = (await transport.invoke("history:commit", project, chatId, change, revision)) as number;
    return keep(key, base, { revision: next, changes: [change] });
  }

  const handlers: Record<string, (...args: never[]) => Promise<unknown>> = {
    "chat:get-conversation-history": (project: string, chatId: string) =>
      ask(project, chatId, "history:read", (known) => [project, chatId, known]),
    "chat:append-conversation-node": (request: AppendConversationNodeRequest) =>
      ask(request.projectPath, request.chatId, "history:append", (known) => [request, known]),
    "chat:prepare-turn": (reservation: TurnReservation) =>
      ask(reservation.cwd, reservation.chatId, "history:prepare-turn", (known) => [reservation, known]),
    [COMMIT]: commit,
  };
  return {
    ...transport,
    // `hasOwn` ignores inherited names, so a channel called "toString" would still reach the
    // transport.
    invoke: (channel, ...args) =>
      Object.hasOwn(handlers, channel)
        ? handlers[channel](...(args as never[]))
        : transport.invoke(channel, ...args),
  };
}

/**
 * Pauses after each message, so that a long history can be read in steps. The finished array is
 * the generator's return value.
 */
function* readMessages(lines: Uint8Array): Generator<void, ChatMessage[]> {
  const messages: ChatMessage[] = [];
  for (const message of readJsonLines(lines)) {
    messages.push(message as ChatMessage);
    yield;
  }
  return messages;
}

const COMMIT = "chat:commit-conversation-history";

const contentOf = (history: ConversationSnapshot | undefined): Content => ({
  activeBranchPath: history?.activeBranchPath ?? [],
  messages: history?.messages ?? [],
});

/**
 * Copies a change, since the caller may still modify its messages. Texts can't change, so they are shared.
 */
function copyOf<Value>(value: Value): Value {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) return value.map(copyOf) as Value;
  if (value instanceof Date) return new Date(value) as Value;
  // Plain objects are copied by hand below, so that their texts stay shared. Other kinds of
  // objects are left to `structuredClone`.
  if (Object.getPrototypeOf(value) !== Object.prototype) return structuredClone(value);
  const copy: Record<string, unknown> = {};
  for (const name in value) copy[name] = copyOf(value[name]);
  return copy as Value;
}
