import type { ChatMessage, ConversationSnapshot } from "../../../contract";
import { applyChange, changeBetween, type ValueChange } from "../../../contract/valueChange";
import { inSteps } from "../../async/createPause";
import { Ready } from "../../channels/packParts";
import { StoredMessage } from "./storedMessage";

/** What is stored of a chat: all its messages, and the ids of those on the branch that the user sees. */
export interface HistoryContent {
  activeBranchPath: string[];
  messages: StoredMessage[];
}

export interface HistoryState extends HistoryContent {
  revision: number;
}

export const EMPTY_HISTORY: HistoryState = { messages: [], activeBranchPath: [], revision: 0 };

export function changeBetweenHistories(before: HistoryContent, after: HistoryContent): ValueChange {
  const path = changeBetween(before.activeBranchPath, after.activeBranchPath);
  const messages = changeBetweenMessages(before.messages, after.messages);
  return { fields: { ...(path ? { activeBranchPath: path } : {}), ...(messages ? { messages } : {}) } };
}

/**
 * Leaves out the messages that both lists share at their beginning and at their end. Returns what remains of each list,
 * and the index where it starts.
 */
export function differingMessages(before: StoredMessage[], after: StoredMessage[]) {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  const [from, to] = [before, after].map((messages) => messages.slice(start, messages.length - end));
  return { start, from, to };
}

function changeBetweenMessages(before: StoredMessage[], after: StoredMessage[]): ValueChange | undefined {
  const { start, from, to } = differingMessages(before, after);
  const read = (messages: StoredMessage[]) => messages.map(({ message }) => message);
  const change = changeBetween(read(from), read(to));
  if (!change || "set" in change || "append" in change || "fields" in change) return change;
  const { items, splice } = change;
  return {
    ...(items ? { items: items.map(([index, inner]) => [start + index, inner]) } : {}),
    ...(splice ? { splice: { ...splice, at: start + splice.at } } : {}),
  };
}

export function applyHistoryChange(content: HistoryContent, change: ValueChange): HistoryContent {
  if (!("fields" in change)) throw new Error("This changes no history.");
  const { activeBranchPath: path, messages } = change.fields;
  return {
    activeBranchPath: path
      ? (applyChange(content.activeBranchPath, path) as string[])
      : content.activeBranchPath,
    messages: messages ? applyMessagesChange(content.messages, messages) : content.messages,
  };
}

function applyMessagesChange(messages: StoredMessage[], change: ValueChange): StoredMessage[] {
  if ("set" in change) return (change.set as ChatMessage[]).map(StoredMessage.of);
  if ("append" in change || "fields" in change) throw new Error("This changes no list of messages.");
  const next = [...messages];
  for (const [index, inner] of change.items ?? [])
    next[index] = StoredMessage.of(applyChange(next[index].message, inner) as ChatMessage);
  if (!change.splice) return next;
  const { at, removed, inserted } = change.splice;
  const added = (inserted as ChatMessage[]).map(StoredMessage.of);
  return [...next.slice(0, at), ...added, ...next.slice(at + removed)];
}

export async function linesOf({ messages }: HistoryContent): Promise<Uint8Array[]> {
  return readEach(messages, ({ line }) => line);
}

export async function toSnapshot(state: HistoryState): Promise<ConversationSnapshot> {
  return { ...state, messages: await readEach(state.messages, ({ message }) => message) };
}

/**
 * Prepares a history for sending it to a window of Vantre. Each message is sent as the line of JSON that is stored,
 * without parsing it.
 */
export async function toAnswer(state: HistoryState) {
  return { ...state, messages: new Ready<ChatMessage[]>(await linesOf(state), "list") };
}

/** Reads something from each message, and lets other work run in between. */
async function readEach<Result>(
  messages: StoredMessage[],
  read: (message: StoredMessage) => Result,
): Promise<Result[]> {
  const results: Result[] = [];
  await inSteps(messages, (message) => results.push(read(message)), 1);
  return results;
}
