import { randomUUID } from "node:crypto";
import type { ChatMessage } from "../../../contract";
import type { ValueChange } from "../../../contract/valueChange";
import { applyHistoryChange, type HistoryContent, type HistoryState } from "./historyState";
import { pathForSelections, pathTo, selectionsOn } from "./lineage";
import { standIn } from "./standIn";
import { StoredMessage, type TreeNode } from "./storedMessage";

export interface Change {
  revision: number;
  change: ValueChange;
}

export interface Salvaged extends HistoryState {
  /** the notes for messages whose ids weren't told yet */
  nameless?: string[];
}

type Added = Pick<TreeNode, "id" | "parent_id" | "isUser">;

const ADDED =
  /"inserted":\[\{"id":"([^"]+)"[^{}]*?"parent_id":(?:null|"([^"]+)")[^{}]*?"isUser":(true|false)/g;
const SHOWN = /"(?:fields|head)":\{(?:"revision":\d+,)?"activeBranchPath":(.*?)(?:"messages":|$)/s;

export const isChangeOrHead = (text: string): boolean => SHOWN.test(text) || text.search(ADDED) >= 0;

/** Most of a damaged line can still be read: which message it added, and below which, or else what it showed. */
export function applyDamaged(history: Salvaged, text: string): Salvaged {
  const added = [...text.matchAll(ADDED)];
  let content: Salvaged = history;
  for (const [, id, parent = null, isUser] of added) {
    // The damage can be in an id: a true one stands in the shown path as well.
    const isTrue = text.indexOf(`"${id}"`) < text.lastIndexOf(`"${id}"`);
    if (isTrue && (!parent || content.messages.some((message) => message.id === parent)))
      content = { ...content, ...append(content, { id, parent_id: parent, isUser: isUser === "true" }) };
  }
  if (added.length > 0) return content;

  const shown = [...(SHOWN.exec(text)?.[1] ?? "").matchAll(/"([^"]+)"(:?)/g)].flatMap(([, id, isField]) =>
    isField ? [] : id,
  );
  if (history.messages.length === 0) return { ...history, activeBranchPath: shown };
  const last = shown.findLast((id) => history.messages.some((message) => message.id === id));
  if (!last) return history;
  const way = pathTo(history.messages, last);
  return {
    ...history,
    activeBranchPath: pathForSelections({ ...history, activeBranchPath: way }, selectionsOn(way)),
  };
}

/** A new message ends the shown path. */
function append({ messages, activeBranchPath }: HistoryContent, added: Added): HistoryContent {
  if (messages.some(({ id }) => id === added.id)) return { messages, activeBranchPath };
  const linked = messages.map((one) =>
    one.id === added.parent_id
      ? StoredMessage.of({ ...one.message, children_id: [...one.children_id, added.id] })
      : one,
  );
  const all = [...linked, standIn({ ...added, children_id: [], time: messages.at(-1)?.time ?? 0 })];
  return { messages: all, activeBranchPath: pathTo(all, added.id) };
}

/** A damaged line can name any number of messages. More than these aren't believed. */
const MOST_LOST = 100;

/** The change may name messages that came with a lost one, or build on a text that was lost. */
export function applyLoosely(history: Salvaged, { change, revision }: Change): Salvaged {
  const { messages, activeBranchPath: path }: Record<string, ValueChange> =
    "fields" in change ? change.fields : {};
  const { items = [], splice } = listChange(messages);
  const known = Math.max(splice?.at ?? 0, ...items.map(([index]) => index + 1));
  const missing = known - history.messages.length;
  if (missing > MOST_LOST) return history;
  const next = splice?.inserted[0] as ChatMessage | undefined;
  let content =
    missing > 0 ? withLost(history, missing, next, lengthBefore(path)) : withNames(history, path, next);
  const steps = [...items.map((item) => ({ items: [item] })), splice ? { splice } : (messages ?? {})];
  for (const step of steps) {
    try {
      content = { ...content, ...applyHistoryChange(content, { fields: { messages: step } }) };
    } catch {
      // what it changed is gone
    }
  }
  return { ...content, activeBranchPath: shownAfter(content, path), revision };
}

const listChange = (change?: ValueChange) =>
  !change || "set" in change || "append" in change || "fields" in change ? {} : change;

/** How long the shown path was before the change, which is known when its end changed. */
function lengthBefore(path?: ValueChange): number | undefined {
  const { items, splice } = listChange(path);
  return splice ? splice.at + splice.removed : items && items[items.length - 1][0] + 1;
}

/** The ids that the change brings into the shown path, with their positions. */
function namedIn(path?: ValueChange): [number, string][] {
  const { items = [], splice } = listChange(path);
  const set = items.map(([index, change]) => [index, "set" in change ? change.set : ""]);
  const inserted = splice?.inserted.map((id, index) => [splice.at + index, id]) ?? [];
  return [...set, ...inserted] as [number, string][];
}

function shownAfter({ messages, activeBranchPath }: HistoryContent, path?: ValueChange): string[] {
  const [, last] = namedIn(path).findLast(([, id]) => messages.some((message) => message.id === id)) ?? [];
  if (last) return pathTo(messages, last);
  const { splice } = listChange(path);
  return splice ? activeBranchPath.slice(0, splice.at) : activeBranchPath;
}

/** The change can tell the ids of lost messages: by what follows them, or by the way on which they are shown. */
function withNames(history: Salvaged, path?: ValueChange, next?: ChatMessage): Salvaged {
  const shown = [...history.activeBranchPath];
  let named = history;
  for (const [index, id] of namedIn(path)) {
    const before = shown[index - 1] ?? null;
    if (id === next?.id) named = withName(named, next.parent_id, (one) => one.id === before);
    else named = withName(named, id, (one) => one.parent_id === before);
    shown[index] = id;
  }
  return named;
}

function withName(history: Salvaged, id: string | null, isIt: (message: StoredMessage) => boolean): Salvaged {
  const { nameless = [], messages, activeBranchPath } = history;
  if (!id || nameless.length === 0 || messages.some((message) => message.id === id)) return history;
  const [old, another] = nameless.filter((one) =>
    messages.some((message) => message.id === one && isIt(message)),
  );
  if (!old || another) return history;
  const renamed = (one: string) => (one === old ? id : one);
  return {
    ...history,
    nameless: nameless.filter((one) => one !== old),
    activeBranchPath: activeBranchPath.map(renamed),
    messages: messages.map((one) =>
      one.id === old || one.parent_id === old || one.children_id.includes(old)
        ? StoredMessage.of({
            ...one.message,
            id: renamed(one.id),
            parent_id: one.parent_id && renamed(one.parent_id),
            children_id: one.children_id.map(renamed),
          })
        : one,
    ),
  };
}

/**
 * Of these messages no trace is left but that others follow. They are taken for one row that leads to `next`, below
 * what the shown path had before them. When that was another path, they begin one of their own.
 */
function withLost(
  before: Salvaged,
  count: number,
  next?: ChatMessage,
  length = before.activeBranchPath.length + count,
): Salvaged {
  const isNamed = next?.parent_id && !before.messages.some(({ id }) => id === next.parent_id);
  const isUserAt = (index: number) => (next?.isUser === false) === ((count - index) % 2 === 1);
  const known = length - count;
  const path =
    known > before.activeBranchPath.length ? [] : before.activeBranchPath.slice(0, Math.max(0, known));
  // Another answer to a question stands beside the first.
  if (before.messages.find(({ id }) => id === path.at(-1))?.isUser === isUserAt(0)) path.pop();
  let history = before;
  let parent = path.at(-1) ?? null;
  for (let index = 0; index < count; index++) {
    const name = index === count - 1 && isNamed ? next.parent_id : null;
    const id = name ?? randomUUID();
    const nameless = [...(history.nameless ?? []), ...(name ? [] : [id])];
    history = {
      ...history,
      ...append(history, { id, parent_id: parent, isUser: isUserAt(index) }),
      nameless,
    };
    parent = id;
  }
  return history;
}
