import { randomUUID } from "node:crypto";
import { type ChatMessage, isRecord } from "../../../contract";
import { fromExactJson } from "../../../contract/exactJson";
import type { ValueChange } from "../../../contract/valueChange";
import { createPause } from "../../storage/createPause";
import { applyHistoryChange, type HistoryContent, type HistoryState } from "./historyState";
import { checkLineage, pathForSelections } from "./lineage";
import { StoredMessage, type TreeNode } from "./storedMessage";

const LINE_END = 10;
const LOST = "[This message was damaged on the disk and can't be shown.]";

/**
 * Reads on behind a damaged line of a history's file, in which each message and each change is a line of its own.
 * A message that is lost keeps its place, so that the changes which follow still fit.
 */
export async function salvage(file: Buffer, from: number, before: HistoryState): Promise<HistoryState> {
  const pause = createPause();
  let history = before;
  /** of the messages that stand in lines of their own, in their order */
  const places: (TreeNode | undefined)[] = [];
  const add = (message: StoredMessage) => {
    history = { ...history, messages: [...history.messages, message] };
  };
  for (let start = from, end = 0; start < file.length; start = end) {
    end = file.indexOf(LINE_END, start) + 1 || file.length;
    const line = parse(file.toString("utf8", start, end));
    const place = places[history.messages.length];
    if ("messageData" in line) add(StoredMessage.of(line as unknown as ChatMessage));
    else if ("change" in line) history = applyLoosely(history, line as unknown as Change);
    else if ("bytes" in line) places.push(line as unknown as TreeNode);
    else if (isRecord(line.head)) history = { ...history, ...line.head, messages: [] };
    else if (history.messages.length > 0 && place) add(standIn(place));
    else if (start > 0) places.push(undefined);
    await pause();
  }
  return inOrder(history);
}

interface Change {
  revision: number;
  change: ValueChange;
}

function parse(text: string): Record<string, unknown> {
  try {
    const value = fromExactJson(text);
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

/** A number can be damaged too. */
const MOST_LOST = 100;

/** The change may name messages that came with a lost one, or build on a text that was lost. */
function applyLoosely(history: HistoryState, { change, revision }: Change): HistoryState {
  const list = "fields" in change ? change.fields.messages : undefined;
  const { items = [], splice } = list && !("set" in list || "append" in list || "fields" in list) ? list : {};
  const known = Math.max(splice?.at ?? 0, ...items.map(([index]) => index + 1));
  let content: HistoryContent = history;
  if (known > history.messages.length + MOST_LOST) return history;
  while (content.messages.length < known) content = withLost(content, splice?.inserted[0] as ChatMessage);
  try {
    content = applyHistoryChange(content, change);
  } catch {
    // what it changed is gone
  }
  return { ...content, revision };
}

/** Puts a stand-in at the end of the shown path, where the message most probably was. */
function withLost({ messages, activeBranchPath }: HistoryContent, next?: ChatMessage): HistoryContent {
  const parentId = activeBranchPath.at(-1) ?? null;
  const isNamed = next?.parent_id && !messages.some(({ id }) => id === next.parent_id);
  const id = (isNamed && next?.parent_id) || randomUUID();
  const linked = messages.map((one) =>
    one.id === parentId
      ? StoredMessage.of({ ...one.message, children_id: [...one.message.children_id, id] })
      : one,
  );
  const time = messages.at(-1)?.time ?? new Date(next?.timestamp ?? 0).getTime();
  const lost = standIn({ id, parent_id: parentId, children_id: [], isUser: next?.isUser === false, time });
  return { messages: [...linked, lost], activeBranchPath: [...activeBranchPath, id] };
}

/** Later edits are refused in a chat whose shown path is no path, or that has a message twice. */
function inOrder({ revision, ...content }: HistoryState): HistoryState {
  const messages = [...new Map(content.messages.map((message) => [message.id, message])).values()];
  try {
    checkLineage({ ...content, messages });
    return { ...content, messages, revision };
  } catch {
    return {
      messages,
      activeBranchPath: pathForSelections({ messages, activeBranchPath: [] }, {}),
      revision: Math.max(revision, messages.length),
    };
  }
}

/** Holds a damaged message's place, so that all others stay where they were. */
export function standIn({ id, parent_id, children_id, isUser, time }: TreeNode): StoredMessage {
  const timestamp = new Date(time);
  return StoredMessage.of({
    id,
    parent_id,
    children_id,
    isUser,
    format_ver: "v2",
    timestamp,
    messageData: isUser
      ? { variants: { original: { text: LOST, createdAt: timestamp } }, images: [] }
      : {
          processingTime: 0,
          isStreaming: false,
          stopReason: "error",
          responseContent: [{ type: "raw_text", content: LOST }],
        },
  });
}
