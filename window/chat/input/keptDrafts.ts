import { draftPlace, type UnsavedText } from "../../../contract";
import { KeptText } from "../../files";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";

interface KeptDraft {
  text: KeptText;
  /** what the host is to have */
  now: UnsavedText | null;
}

const kept = new Map<string, KeptDraft>();
/** the chats whose user knows that the draft isn't kept anywhere */
const warned = new Set<string>();

function open(chatId: string): KeptDraft {
  const known = kept.get(chatId);
  if (known) return known;
  const tell = (place: "host" | "browser" | null) => {
    if (place) return void warned.delete(chatId);
    if (!warned.has(chatId))
      useNotificationQueueStore.getState().showTransientError(i18n.t("chat:errors.draftNotKept"));
    warned.add(chatId);
  };
  const draft: KeptDraft = {
    now: null,
    text: new KeptText(...draftPlace(chatId), { isShort: true, read: () => draft.now, tell }),
  };
  kept.set(chatId, draft);
  return draft;
}

/** Has the host keep the draft, where any browser finds it. */
export function keepDraft(chatId: string, content: string): void {
  const draft = open(chatId);
  // Whatever another window had left is part of the draft by now, so there is nothing older.
  draft.now = { content, modifiedAt: Date.now(), older: "" };
  draft.text.put(draft.now);
}

export function forgetKeptDraft(chatId: string): void {
  const draft = open(chatId);
  draft.now = null;
  draft.text.forget();
}

interface FoundDrafts {
  drafts: unknown[];
  /** The first is what another open window has. */
  isCopy: boolean;
}

/**
 * What the host has of a chat that this page knows no draft of yet: the window's own, or the newest of others, and
 * what else others have left. Null when the host can't tell, or the page knows better.
 */
export async function findKeptDrafts(chatId: string): Promise<FoundDrafts | null> {
  if (kept.has(chatId)) return null;
  try {
    const text = await open(chatId).text.load();
    const drafts = [text?.content, text?.older].flatMap((content) => (content ? [JSON.parse(content)] : []));
    return { drafts, isCopy: text?.isCopy === true };
  } catch {
    return null;
  }
}

/** Whether this page has written the draft itself. */
export const isWrittenHere = (chatId: string): boolean => Boolean(kept.get(chatId)?.now);

/** The page goes: what the host hasn't confirmed stays in this browser. */
export function flushKeptDrafts(): void {
  for (const { text } of kept.values()) text.flush();
}
