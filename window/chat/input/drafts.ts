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
 * Tells the host what is written and sent in this page. `host/chats/unsentMessages.ts` keeps it, and says which states
 * a message goes through. Until the host has confirmed a message, the browser has a copy, should both end at once.
 */

type Written = Pick<UnsentMessage, "id" | "includes" | "copyOf">;

/** the message that stands in each chat's composer */
const written = new Map<string, Written>();
/** what a composer first showed of a draft from another window, for as long as its message is a copy of that */
const copied = new WeakMap<NonNullable<Written["copyOf"]>, string>();

function messageIn(chatId: string): Written {
  const message = written.get(chatId) ?? { id: crypto.randomUUID() };
  written.set(chatId, message);
  return message;
}

/** the id under which the chat's next message is sent */
export const messageIdOf = (chatId: string): string => messageIn(chatId).id;

/** `includes` names messages that came back into the composer and are part of this one from now on. */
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
  // The editor also reports a draft that it was only given; unchanged, it's still a copy of the other window's.
  const isCopy = copyOf && copied.get(copyOf) === contentOf(draft);
  written.set(chatId, { id, includes: [...earlier, ...includes], ...(isCopy && { copyOf }) });
  if (!isEmpty) keepChat(projectPath, chatId);
  void tell("write", projectPath, chatId, { ...messageIn(chatId), draft: isEmpty ? null : draftOf(draft) });
}

/** Hands a message to the host as sent. Whatever is written in the composer afterwards is a new message. */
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

/** Has the host forget an unsent message that won't get into the chat any more. */
export const dropMessage = (projectPath: string, chatId: string, id: string): Promise<void> =>
  tell("write", projectPath, chatId, { id, draft: null });

let lastChange = 0;
/** the chats whose user has been told that the draft couldn't be kept anywhere */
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

/** Removes the browser's copy of a draft, unless a newer one stands there: the host doesn't have that yet. */
function removeCopy(projectPath: string, { key, copy }: StoredCopy): void {
  const { modifiedAt = 0 } = getProjectStorageItem<Partial<BrowserCopy>>(projectPath, key) ?? {};
  if (modifiedAt === copy.modifiedAt) removeProjectStorageItem(projectPath, key);
}

const findCopies = (projectPath: string, chatId: string): StoredCopy[] =>
  findProjectStorageKeys(projectPath, "draft:")
    .filter((key) => key.endsWith(`:${chatId}`))
    .map((key) => {
      const stored = getProjectStorageItem<BrowserCopy>(projectPath, key);
      // Earlier versions left the bare draft in the browser.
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

/** What pages that have gone left unsent in this chat, and what another window is writing there. */
export async function findDrafts(projectPath: string, chatId: string): Promise<FoundDrafts> {
  const copies = findCopies(projectPath, chatId);
  const isFirst = !written.has(chatId);
  const unsaid = copies.map(({ copy }) => copy);
  const found = await hostAPI()
    .unsentMessages?.findDrafts(projectPath, chatId, unsaid)
    .catch(() => null);
  // Without an answer from the host the copies stay in the browser, where the next page finds them.
  if (!found) return { left: [], elsewhere: null };
  for (const stored of copies) removeCopy(projectPath, stored);
  messageIn(chatId);
  const { left, elsewhere } = found;
  const sound = (message: UnsentMessage) => ({ ...message, draft: soundDraft(message.draft) });
  return { left: left.map(sound), elsewhere: isFirst && elsewhere ? sound(elsewhere) : null };
}

/** Makes the message that another page has left the one in the chat's composer. */
export const goOnWith = (chatId: string, id: string): void => void written.set(chatId, { id });

/** The composer shows what another window is writing. The first change makes it a message of its own. */
export function showCopyOf(chatId: string, { id, modifiedAt, draft }: FoundDraft): void {
  const copyOf = { id, modifiedAt };
  written.set(chatId, { ...messageIn(chatId), copyOf });
  copied.set(copyOf, contentOf(draft));
}

/** The editor's state is left out, since it can differ for the same content. */
const contentOf = (draft: ComposerDraft): string =>
  JSON.stringify(draftOf({ ...draft, editorStateJSON: null }));

/** Whether one of these messages stands in the chat's composer, and nobody is typing there. */
export function isShown(chatId: string, ids: readonly string[]): boolean {
  const { id = "", copyOf } = written.get(chatId) ?? {};
  return !waiting.has(chatId) && (ids.includes(id) || ids.includes(copyOf?.id ?? ""));
}

/** Whether an unsent message waits for the chat's composer, or stands in it in any window. */
export const hasDraft = async (projectPath: string, chatId: string): Promise<boolean> =>
  findCopies(projectPath, chatId).some(({ copy }) => copy.draft) ||
  ((await hostAPI()
    .unsentMessages?.hasDraft(chatId)
    .catch(() => false)) ??
    false);

const beingKept = new Set<string>();

/** Has the host create a chat that only this window knows: the next window wouldn't find the draft otherwise. */
function keepChat(projectPath: string, chatId: string): void {
  if (beingKept.has(chatId) || !isEphemeralChat(projectPath, chatId)) return;
  beingKept.add(chatId);
  void attemptStep(
    () => ensureChatExists(projectPath, chatId),
    `Could not keep chat ${chatId} for its draft:`,
  ).then(() => beingKept.delete(chatId));
}

const WRITE_DELAY_MS = 400;
const waiting = new Map<string, { timer: ReturnType<typeof setTimeout>; write: () => void }>();

function cancelDraftWrite(chatId: string): void {
  clearTimeout(waiting.get(chatId)?.timer);
  waiting.delete(chatId);
}

/** Typing writes once it pauses, into the project in which it happened. */
export function scheduleDraftWrite(projectPath: string, chatId: string, read: () => ComposerDraft): void {
  cancelDraftWrite(chatId);
  keepChat(projectPath, chatId);
  const write = () => writeDraft(projectPath, chatId, read());
  waiting.set(chatId, { timer: setTimeout(write, WRITE_DELAY_MS), write });
}

// A window that closes or reloads doesn't wait for the pause.
if (typeof window !== "undefined")
  window.addEventListener("pagehide", () => {
    for (const { write } of [...waiting.values()]) write();
  });
