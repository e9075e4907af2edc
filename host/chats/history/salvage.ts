import { type ChatMessage, isRecord } from "../../../contract";
import { fromExactJson } from "../../../contract/exactJson";
import { createPause } from "../../async/createPause";
import type { HistoryState } from "./historyState";
import { checkLineage, pathForSelections, pathTo, selectionsOn } from "./lineage";
import { applyDamaged, applyLoosely, type Change, isChangeOrHead, type Salvaged } from "./salvageChange";
import { standIn } from "./standIn";
import { StoredMessage, type TreeNode } from "./storedMessage";

const LINE_END = 10;

/** What a rewritten file begins with: a line for each message's place, and then the messages. */
interface Saved {
  /** one that is damaged counts too, so that the others keep their positions */
  places: (TreeNode | undefined)[];
  sound: Map<string, StoredMessage>;
}

/**
 * Reads on behind a damaged line of a history's file, in which each message and each change is a line of its own.
 *
 * Positions can't be trusted behind a lost line, so the tree decides: a message stands below the parent that it
 * names, a note stands in a lost one's place, and the shown path is the way to the message that was shown last.
 * So nothing comes into a branch that isn't its own.
 */
export async function salvage(file: Buffer, from: number, before: HistoryState): Promise<HistoryState> {
  const pause = createPause();
  let history: Salvaged = before;
  let saved: Saved = { places: [], sound: new Map() };
  const settle = () => {
    if (saved.places.length > 0)
      history = { ...history, messages: inPlaces(saved, history.activeBranchPath) };
    saved = { places: [], sound: new Map() };
  };
  for (let start = from, end = 0; start < file.length; start = end) {
    end = file.indexOf(LINE_END, start) + 1 || file.length;
    const text = file.toString("utf8", start, end);
    const line = parse(text);
    if ("messageData" in line)
      saved.sound.set(`${line.id}`, StoredMessage.of(line as unknown as ChatMessage));
    else if ("bytes" in line) saved.places.push(line as unknown as TreeNode);
    else if (isRecord(line.head)) history = { ...history, ...line.head, messages: [] };
    else if ("change" in line) {
      settle();
      history = applyLoosely(history, line as unknown as Change);
    } else if (isChangeOrHead(text)) {
      settle();
      history = applyDamaged(history, text);
    } else if (
      start > 0 &&
      history.messages.length === 0 &&
      saved.sound.size === 0 &&
      !text.includes('"messageData"')
    )
      saved.places.push(undefined);
    await pause();
  }
  settle();
  return inOrder(history);
}

function parse(text: string): Record<string, unknown> {
  try {
    const value = fromExactJson(text);
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

function inPlaces({ places, sound }: Saved, path: string[]): StoredMessage[] {
  const placed = new Set(places.map((place) => place?.id));
  const others = [...sound.values()].filter(({ id }) => !placed.has(id));
  const all = [...places.flatMap((place) => place ?? []), ...others];
  const known = new Set(all.map(({ id }) => id));
  const named = new Set([
    ...path,
    ...all.flatMap(({ parent_id, children_id }) => [parent_id ?? "", ...children_id]),
  ]);
  const lost = [...named].filter((id) => id && !known.has(id));
  /** of whom the place is damaged as well */
  const noteFor = (id: string | undefined) => {
    if (!id) return [];
    const parentId =
      all.find(({ children_id }) => children_id.includes(id))?.id ?? path[path.indexOf(id) - 1];
    const isUser = !all.find((one) => one.id === parentId)?.isUser;
    return standIn({ id, parent_id: parentId ?? null, children_id: [], isUser, time: 0 });
  };
  const inOrder = places.flatMap((place) =>
    place ? (sound.get(place.id) ?? standIn(place)) : (others.shift() ?? noteFor(lost.shift())),
  );
  return [...inOrder, ...others];
}

/** Later edits are refused in a chat whose shown path is no path, or that has a message twice. */
function inOrder({ revision, ...content }: HistoryState): HistoryState {
  const messages = withParents([
    ...new Map(content.messages.map((message) => [message.id, message])).values(),
  ]);
  const last = content.activeBranchPath.findLast((id) => messages.some((message) => message.id === id));
  const activeBranchPath = pathTo(messages, last ?? null);
  try {
    if (last !== content.activeBranchPath.at(-1)) throw new Error("The end of the shown path is gone.");
    checkLineage({ messages, activeBranchPath });
    return { messages, activeBranchPath, revision };
  } catch {
    return {
      messages,
      activeBranchPath: pathForSelections({ messages, activeBranchPath }, selectionsOn(activeBranchPath)),
      revision: Math.max(revision, messages.length),
    };
  }
}

/** Each parent knows its children. One that is gone without a trace begins a branch of its own. */
function withParents(messages: StoredMessage[]): StoredMessage[] {
  const children = new Map<string, StoredMessage[]>();
  for (const message of messages)
    if (message.parent_id)
      children.set(message.parent_id, [...(children.get(message.parent_id) ?? []), message]);
  const linked = messages.map((message) => {
    const missing = (children.get(message.id) ?? []).filter(({ id }) => !message.children_id.includes(id));
    children.delete(message.id);
    if (missing.length === 0) return message;
    const children_id = [...message.children_id, ...missing.map(({ id }) => id)];
    return StoredMessage.of({ ...message.message, children_id });
  });
  const gone = [...children].map(([id, found]) => {
    const { isUser, time } = found[0];
    return standIn({
      id,
      parent_id: null,
      children_id: found.map((child) => child.id),
      isUser: !isUser,
      time,
    });
  });
  return [...linked, ...gone];
}
