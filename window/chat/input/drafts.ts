import type { BrowserCopy, UnsentMessage } from "../../../contract";
import { windowId } from "../../bridge";
import {
  findProjectStorageKeys,
  getProjectStorageItem,
  removeProjectStorageItem,
  setProjectStorageItem,
} from "../../core";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import { attemptStep } from "../attempt";
import { hostAPI } from "../hostAPI";
import { isEphemeralChat } from "../persistence/ephemeralChats";
import { ensureChatExists } from "../persistence/materialize";
import { type ComposerDraft, draftOf, isEmptyDraft, soundDraft } from "./promptInput";

/**
 * Sends drafts and messages to the host, which stores them until they are in their chat
 * (`host/chats/unsentMessages.ts`). Until the host confirms a draft, the browser keeps a copy.
 */

type Written = Pick<UnsentMessage, "id" | "includes" | "copyOf">;

/** the message in each chat's composer */
const written = new Map<string, Written>();
/** the original content of a draft that is written in another window and also shown here */
const copied = new WeakMap<NonNullable<Written["copyOf"]>, string>();

function messageIn(chatId: string): Written {
  const message = written.get(chatId) ?? { id: crypto.randomUUID() };
  written.set(chatId, message);
  return message;
}

export const messageIdOf = (chatId: string): string => messageIn(chatId).id;

/** `includes` lists messages that came back into the composer and are now part of this one. */
export function writeDraft(
  projectPath: string,
  chatId: string,
  draft: ComposerDraft,
  includes: readonly string[] = [],
): void {
  cancelDraftWrite(chatId);
  const isEmpty = isEmptyDraft(draft);
  if (isEmpty && !written.has(chatId)) return;
  const { id, includes: earlier = [], copyOf } = messageIn(chatId);
  // The editor also reports a draft that was only loaded. While unchanged, it's still a copy of the other window's.
  const isCopy = copyOf && copied.get(copyOf) === contentOf(draft);
  written.set(chatId, { id, includes: [...earlier, ...includes], ...(isCopy && { copyOf }) });
  if (!isEmpty) keepChat(projectPath, chatId);
  void tell("write", projectPath, chatId, { ...messageIn(chatId), draft: isEmpty ? null : draftOf(draft) });
}

/** Stores a message as sent. The next text in the composer becomes a new message. */
export function sendMessage(
  projectPath: string,
  chatId: string,
  draft: ComposerDraft,
  id = messageIdOf(chatId),
): Promise<void> {
  const isWritten = written.get(chatId)?.id === id;
  const { includes, copyOf } = isWritten ? messageIn(chatId) : {};
  if (isWritten) {
    cancelDraftWrite(chatId);
    written.delete(chatId);
  }
  return tell("send", projectPath, chatId, { id, includes, copyOf, draft: draftOf(draft) });
}

/** Lets the host delete an unsent message that won't be sent any more. */
export const dropMessage = (projectPath: string, chatId: string, id: string): Promise<void> =>
  tell("write", projectPath, chatId, { id, draft: null });

let lastChange = 0;
/** chats for which the user was warned that the draft can't be stored */
const warned = new Set<string>();

async function tell(
  what: "write" | "send",
  projectPath: string,
  chatId: string,
  message: Omit<UnsentMessage, "modifiedAt">,
): Promise<void> {
  const modifiedAt = Math.max(Date.now(), lastChange + 1);
  lastChange = modifiedAt;
  const key = `draft:${message.id}:${chatId}`;
  const copy: BrowserCopy = { ...message, modifiedAt, windowId: windowId() };
  const hasCopy = setProjectStorageItem(projectPath, key, copy);
  try {
    await hostAPI().unsentMessages?.[what](chatId, { ...message, modifiedAt });
    removeCopy(projectPath, { key, copy });
    warned.delete(chatId);
  } catch {
    if (hasCopy || warned.has(chatId)) return;
    warned.add(chatId);
    useNotificationQueueStore.getState().showTransientError(i18n.t("chat:errors.draftNotKept"));
  }
}

interface StoredCopy {
  key: string;
  copy: BrowserCopy;
}

/** Removes the browser's copy of a draft, unless a newer copy has replaced it that the host doesn't have yet. */
function removeCopy(projectPath: string, { key, copy }: StoredCopy): void {
  const { modifiedAt = 0 } = getProjectStorageItem<Partial<BrowserCopy>>(projectPath, key) ?? {};
  if (modifiedAt === copy.modifiedAt) removeProjectStorageItem(projectPath, key);
}

const findCopies = (projectPath: string, chatId: string): StoredCopy[] =>
  findProjectStorageKeys(projectPath, "draft:")
    .filter((key) => key.endsWith(`:${chatId}`))
    .map((key) => {
      const stored = getProjectStorageItem<BrowserCopy>(projectPath, key);
      // Earlier versions stored only the draft itself in the browser.
      const bare = {
        id: crypto.randomUUID(),
        draft: soundDraft(stored),
        modifiedAt: 0,
        windowId: windowId(),
      };
      return { key, copy: stored?.id ? stored : bare };
    });

type FoundDraft = Omit<UnsentMessage, "draft"> & { draft: ComposerDraft };

interface FoundDrafts {
  left: FoundDraft[];
  elsewhere: FoundDraft | null;
}

/** Finds the chat's drafts: those of closed pages, and the one that another window is writing. */
export async function findDrafts(projectPath: string, chatId: string): Promise<FoundDrafts> {
  const copies = findCopies(projectPath, chatId);
  const isFirst = !written.has(chatId);
  const unsaid = copies.map(({ copy }) => copy);
  const found = await hostAPI()
    .unsentMessages?.findDrafts(projectPath, chatId, unsaid)
    .catch(() => null);
  // If the host fails, the copies stay in the browser, so that the next page can find them.
  if (!found) return { left: [], elsewhere: null };
  for (const stored of copies) removeCopy(projectPath, stored);
  messageIn(chatId);
  const { left, elsewhere } = found;
  const sound = (message: UnsentMessage) => ({ ...message, draft: soundDraft(message.draft) });
  return { left: left.map(sound), elsewhere: isFirst && elsewhere ? sound(elsewhere) : null };
}

/** Continues a closed page's message in the chat's composer. */
export const goOnWith = (chatId: string, id: string): void => void written.set(chatId, { id });

/** Marks the composer's content as a copy of another window's draft, until the user changes it. */
export function showCopyOf(chatId: string, { id, modifiedAt, draft }: FoundDraft): void {
  const copyOf = { id, modifiedAt };
  written.set(chatId, { ...messageIn(chatId), copyOf });
  copied.set(copyOf, contentOf(draft));
}

/** The editor's state is left out, since it can differ for the same content. */
const contentOf = (draft: ComposerDraft): string =>
  JSON.stringify(draftOf({ ...draft, editorStateJSON: null }));

/** Whether the chat's composer shows one of these messages and has no unsaved changes. */
export function isShown(chatId: string, ids: readonly string[]): boolean {
  const { id = "", copyOf } = written.get(chatId) ?? {};
  return !waiting.has(chatId) && (ids.includes(id) || ids.includes(copyOf?.id ?? ""));
}

/** Whether the chat has an unsent message, in this window or another. */
export const hasDraft = async (projectPath: string, chatId: string): Promise<boolean> =>
  findCopies(projectPath, chatId).some(({ copy }) => copy.draft) ||
  ((await hostAPI()
    .unsentMessages?.hasDraft(chatId)
    .catch(() => false)) ??
    false);

const beingKept = new Set<string>();

/** Lets the host create a chat that exists only in this window, so that the next window can find its draft. */
function keepChat(projectPath: string, chatId: string): void {
  if (beingKept.has(chatId) || !isEphemeralChat(projectPath, chatId)) return;
  beingKept.add(chatId);
  void attemptStep(
    () => ensureChatExists(projectPath, chatId),
    `Could not keep chat ${chatId} for its draft:`,
  ).then(() => beingKept.delete(chatId));
}

const WRITE_DELAY_MS = 400;
/** While the user types without a pause, the draft is stored this often. */
const MOST_DELAY_MS = 2000;
const waiting = new Map<string, { since: number; timer: ReturnType<typeof setTimeout>; write: () => void }>();

function cancelDraftWrite(chatId: string): void {
  clearTimeout(waiting.get(chatId)?.timer);
  waiting.delete(chatId);
}

/** Stores the draft when the user pauses, and now and then while they type. */
export function scheduleDraftWrite(projectPath: string, chatId: string, read: () => ComposerDraft): void {
  const { since } = waiting.get(chatId) ?? { since: Date.now() };
  cancelDraftWrite(chatId);
  keepChat(projectPath, chatId);
  const write = () => writeDraft(projectPath, chatId, read());
  const delay = Math.min(WRITE_DELAY_MS, since + MOST_DELAY_MS - Date.now());
  waiting.set(chatId, { since, timer: setTimeout(write, delay), write });
}

// When the page is closed or reloaded, waiting drafts are stored at once.
if (typeof window !== "undefined")
  window.addEventListener("pagehide", () => {
    for (const { write } of [...waiting.values()]) write();
  });
