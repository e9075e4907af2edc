import { isRecord } from "../../../contract";
import type { ReviewSession } from "./ReviewSession";
import { itemsOf, type ReviewUndoEntry } from "./undoStack";

/** Browsers take about 5 MB of characters for all that a page remembers. */
const MOST_CHARACTERS = 2_000_000;

const keyOf = (chatId: string) => `reviewUndo:${chatId}`;

/** The undo stack outlasts a reload of the page. Its oldest actions are left out when it gets too long. */
export function rememberUndo(session: ReviewSession): () => void {
  const key = keyOf(session.chatId);
  const { entries = [], decisions = {} } = readStored(key);
  // If the host has other decisions by now, those count, and these can't be undone any more.
  session.setDecisions(decisions);
  session.setUndoStack(entries);
  const store = () => {
    const entries: string[] = [];
    let room = MOST_CHARACTERS;
    for (const entry of session.undoStack.toReversed()) {
      const text = JSON.stringify(withoutKeptTexts(entry));
      room -= text.length;
      if (room < 0) break;
      entries.unshift(text);
    }
    try {
      const decisions = JSON.stringify(session.saveFileStates);
      if (entries.length)
        sessionStorage.setItem(key, `{"decisions":${decisions},"entries":[${entries.join(",")}]}`);
      else sessionStorage.removeItem(key);
    } catch {
      // only the undo is lost: the host has the decisions themselves
    }
  };
  window.addEventListener("pagehide", store);
  return () => {
    window.removeEventListener("pagehide", store);
    sessionStorage.removeItem(key);
  };
}

/** The entry without the texts of reverted files, since the host keeps those. */
function withoutKeptTexts(entry: ReviewUndoEntry): ReviewUndoEntry {
  const items = itemsOf(entry).map((item) =>
    item.deletedSnapshot
      ? {
          ...item,
          previousOnDiskContent: undefined,
          deletedSnapshot: { snapshotId: item.deletedSnapshot.snapshotId },
        }
      : item,
  );
  return entry.kind === "bulk" ? { ...entry, items } : { kind: "single", ...items[0] };
}

interface Stored {
  entries: ReviewUndoEntry[];
  decisions: ReviewSession["saveFileStates"];
}

function readStored(key: string): Partial<Stored> {
  try {
    const stored: unknown = JSON.parse(sessionStorage.getItem(key) ?? "{}");
    return isRecord(stored) ? stored : {};
  } catch {
    return {};
  }
}
