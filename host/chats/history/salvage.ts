import type { ChatMessage } from "../../../contract";
import { fromExactJson } from "../../../contract/exactJson";
import { createPause } from "../../async/createPause";
import type { Line, Place } from "./historyFile";
import { applyHistoryChange, EMPTY_HISTORY, type HistoryState } from "./historyState";
import { pathForSelections, pathTo } from "./lineage";
import { standIn } from "./standIn";
import { applyStoredChange, type StoredChange } from "./storedChange";
import { StoredMessage } from "./storedMessage";

const LINE_END = 10;

/**
 * Restores a damaged history of a chat from those lines of its file that can still be read. If a message is lost but
 * its replies aren't, a note takes its place.
 */
export async function salvage(file: Buffer): Promise<HistoryState> {
  const pause = createPause();
  let history = EMPTY_HISTORY;
  // Files from an older version of Vantre contain changes that name messages by their position in the list. Once a line
  // is lost, these positions are wrong, so such changes are ignored.
  let isWhole = true;
  /**
   * Maps the id of a message to the id of its parent. Some changes say in `shown` which messages the user saw, from the
   * top to the bottom. Each of these messages is the parent of the next.
   */
  const above = new Map<string | null, string | null>();
  for (let start = 0, end = 0; start < file.length; start = end) {
    end = file.indexOf(LINE_END, start) + 1 || file.length;
    try {
      const line = fromExactJson(file.toString("utf8", start, end)) as Line | Place | ChatMessage;
      if ("head" in line) history = { ...line.head, messages: [] };
      else if ("bytes" in line) history = withMessage(history, standIn(line));
      else if ("messageData" in line) history = withMessage(history, StoredMessage.of(line));
      else if (!("change" in line)) {
        const { shown = [] } = line;
        for (const [index, id] of shown.entries()) if (index > 0) above.set(id, shown[index - 1]);
        history = applyWhatFits(history, line);
      } else if (isWhole) history = { ...applyHistoryChange(history, line.change), revision: line.revision };
    } catch {
      isWhole = false;
    }
    await pause();
  }
  // Each change has raised the revision by one. The new revision must be higher than any that Vantre's windows have
  // seen, even if the latest changes are lost. Adding the file's length is enough, since a file can't hold more changes
  // than bytes.
  return { ...connected(history, above), revision: history.revision + file.length };
}

function withMessage(history: HistoryState, message: StoredMessage): HistoryState {
  const messages = [...history.messages];
  const index = messages.findIndex(({ id }) => id === message.id);
  messages.splice(index < 0 ? messages.length : index, 1, message);
  return { ...history, messages };
}

function applyWhatFits(history: HistoryState, { changed = [], ...rest }: StoredChange): HistoryState {
  let next = history;
  for (const one of changed) {
    try {
      next = applyStoredChange(next, { revision: rest.revision, changed: [one] });
    } catch {
      // The changed message is lost, so the change is ignored.
    }
  }
  return applyStoredChange(next, rest);
}

/** Makes sure that each message has its parent, and that each parent lists its children. */
function connected(history: HistoryState, above: Map<string | null, string | null>): HistoryState {
  const all = new Map(history.messages.map((message) => [message.id, message]));
  // If a message's parent is lost, a stand-in for it is added to `all`. The loop then comes to the stand-in too, and
  // connects it with its own parent.
  for (const { id, parent_id, isUser, time } of all.values()) {
    if (!parent_id) continue;
    const place = { id: parent_id, parent_id: above.get(parent_id) ?? null, children_id: [] };
    const parent = all.get(parent_id) ?? standIn({ ...place, isUser: !isUser, time: time - 1 });
    const children_id = [...new Set([...parent.children_id, id])];
    const isKnown = children_id.length === parent.children_id.length;
    all.set(parent_id, isKnown ? parent : StoredMessage.of({ ...parent.message, children_id }));
  }
  const messages = [...all.values()].sort((one, other) => one.time - other.time);
  const last = history.activeBranchPath.findLast((id) => all.has(id));
  const activeBranchPath = last
    ? pathTo(messages, last)
    : pathForSelections({ messages, activeBranchPath: [] }, {});
  return { ...history, messages, activeBranchPath };
}
