/**
 * Stores messages that aren't in their chat yet. Each keeps its id from the first letter on:
 *
 *     draft ──> waiting ──> (entering ──> given) ──> in the chat
 *
 * - draft: The user is still writing the message.
 * - waiting: The message was sent. The model answers it after the chat's earlier messages.
 * - entering: The message needn't wait so long: the model gets it soon, in the middle of its present answer.
 * - given: The model has got the message.
 *
 * This file only knows whether a message is a draft or was sent. `turns/chatTurns.ts` knows in which of the other
 * states it is.
 *
 * A page is what a window of Vantre has loaded; after a reload, the window has another page. When a page is gone, its
 * messages become drafts again. If a second window opens the chat, it shows a copy of the draft.
 */

import { createHash } from "node:crypto";
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import type { BrowserCopy, MessageDraft, UnsentMessage } from "../../contract";
import { createQueues } from "../async/inOrder";
import type { Caller } from "../channels";
import { readRecordFile } from "../storage/readRecordFile";
import { removeFile } from "../storage/removeFile";
import { replaceFile } from "../storage/replaceFile";
import type { Windows } from "../windows/windows";

/** The state of a sent message, as listed above. "done" means that it's in the chat. */
export type Progress = "waiting" | "entering" | "given" | "done";

interface Kept extends Pick<UnsentMessage, "copyOf"> {
  draft: MessageDraft;
  modifiedAt: number;
  isSent: boolean;
  windowId: string;
  pageId: string;
}

/** The keys are the messages' ids. */
type Messages = Record<string, Kept>;

const SHAPE = {
  "*": {
    draft: { text: "string" },
    modifiedAt: "number",
    isSent: "boolean",
    windowId: "string",
    pageId: "string",
  },
} as const;

export class UnsentMessages {
  private readonly inOrder = createQueues();
  private readonly listeners: ((chatId: string) => void)[] = [];

  constructor(
    private readonly folder: string,
    private readonly windows: Pick<Windows, "has" | "isOpen">,
    private readonly reportDamage: (what: string) => void,
  ) {}

  /** The listener is called when the user has written or sent something in the chat's composer. */
  onWritten(listener: (chatId: string) => void): void {
    this.listeners.push(listener);
  }

  private tellWritten(chatId: string): void {
    for (const listener of this.listeners) listener(chatId);
  }

  write(chatId: string, message: UnsentMessage, page: Caller): Promise<void> {
    return this.change(chatId, (messages) => {
      if (message.draft) this.tellWritten(chatId);
      const original = messages[message.id]?.copyOf?.id ?? "";
      put(messages, message, { isSent: false, ...page });
      // If the user changes the copy of a draft, the copy replaces the original, unless a window still shows the
      // original.
      if (!message.copyOf && messages[original] && this.mayTakeOver(page, messages[original]))
        delete messages[original];
    });
  }

  /**
   * Marks a message as sent, and returns its id. If the message is the copy of another window's draft, the id of that
   * draft is returned too.
   */
  async send(chatId: string, { copyOf, ...message }: UnsentMessage, page: Caller): Promise<string[]> {
    this.tellWritten(chatId);
    const sent = [message.id];
    await this.change(chatId, (messages) => {
      // The original in the other window counts as sent too, unless the user has changed it there.
      if (copyOf && messages[copyOf.id]?.modifiedAt === copyOf.modifiedAt) sent.push(copyOf.id);
      const includes = [...(message.includes ?? []), ...sent];
      put(messages, { ...message, includes }, { isSent: true, ...page });
    });
    return sent;
  }

  async drop(chatId: string, ids: readonly string[]): Promise<void> {
    await this.change(chatId, (messages) => {
      for (const id of ids) delete messages[id];
    });
  }

  /** Makes a sent message a draft of the calling page, and returns that draft. */
  async takeBack(chatId: string, id: string, { windowId, pageId }: Caller): Promise<MessageDraft | null> {
    let draft: MessageDraft | null = null;
    await this.change(chatId, (messages) => {
      const message = messages[id];
      if (!message) return;
      draft = message.draft;
      Object.assign(message, { isSent: false, windowId, pageId });
    });
    return draft;
  }

  /**
   * Finds the drafts for a page that has opened a chat:
   * - `left`: drafts of pages that have closed; they belong to this page from now on
   * - `elsewhere`: the draft that another window is writing
   *
   * `copies` are messages that the browser has stored because the host couldn't be reached. `findInChat` tells which
   * messages have reached the chat by now, so that they're no drafts any more.
   */
  async findDrafts(
    chatId: string,
    copies: readonly BrowserCopy[],
    page: Caller,
    findInChat: (ids: string[]) => Promise<string[]>,
  ): Promise<{ left: UnsentMessage[]; elsewhere: UnsentMessage | null }> {
    const left: UnsentMessage[] = [];
    let elsewhere: UnsentMessage | null = null;
    await this.change(chatId, async (messages) => {
      // Oldest first: a draft can contain the text of earlier messages, and replaces them when it's added.
      for (const copy of copies.toSorted((a, b) => a.modifiedAt - b.modifiedAt))
        addBrowserCopy(messages, copy);
      const abandoned = Object.keys(messages).filter((id) => this.mayTakeOver(page, messages[id]));
      for (const id of abandoned.length > 0 ? await findInChat(abandoned) : []) delete messages[id];
      // A closed page's copy of another window's draft is deleted. The draft itself stays.
      for (const id of abandoned) if (messages[id]?.copyOf) delete messages[id];
      for (const [id, message] of Object.entries(messages).sort(byTime)) {
        const { draft, modifiedAt } = message;
        if (abandoned.includes(id)) {
          Object.assign(message, { isSent: false, windowId: page.windowId, pageId: page.pageId });
          left.push({ id, draft, modifiedAt });
        } else if (!message.isSent && !message.copyOf && message.pageId !== page.pageId)
          elsewhere = { id, draft, modifiedAt };
      }
    });
    return { left, elsewhere };
  }

  private mayTakeOver(page: Caller, { windowId, pageId }: Kept): boolean {
    return !this.windows.has(pageId) && (windowId === page.windowId || !this.windows.isOpen(windowId));
  }

  async hasDraft(chatId: string): Promise<boolean> {
    return Object.values(await this.read(chatId)).some(({ isSent }) => !isSent);
  }

  /** Whether an empty chat must be kept, since it has a sent message or another window's draft. */
  async isNeeded(chatId: string, windowId: string | undefined): Promise<boolean> {
    return (await this.notOwn(chatId, windowId)).length > 0;
  }

  /** Whether a sent message or another window's draft has the attachment. */
  async hasAttachment(chatId: string, mediaRef: string, windowId: string): Promise<boolean> {
    return JSON.stringify(await this.notOwn(chatId, windowId)).includes(JSON.stringify(mediaRef));
  }

  private async notOwn(chatId: string, windowId: string | undefined): Promise<MessageDraft[]> {
    return Object.values(await this.read(chatId)).flatMap((message) =>
      message.isSent || message.windowId !== windowId ? message.draft : [],
    );
  }

  forget(chatId: string): Promise<void> {
    return this.inOrder(chatId, () => removeFile(this.placeOf(chatId)));
  }

  private read(chatId: string): Promise<Messages> {
    return this.inOrder(chatId, () => this.load(chatId));
  }

  private async load(chatId: string): Promise<Messages> {
    return (await readRecordFile(this.placeOf(chatId), this.reportDamage, SHAPE)) as unknown as Messages;
  }

  private change(chatId: string, change: (messages: Messages) => unknown): Promise<void> {
    return this.inOrder(chatId, async () => {
      const messages = await this.load(chatId);
      const before = JSON.stringify(messages);
      await change(messages);
      const text = JSON.stringify(messages);
      if (text === before) return;
      if (text === "{}") return removeFile(this.placeOf(chatId));
      await mkdir(this.folder, { recursive: true, mode: 0o700 });
      await replaceFile(this.placeOf(chatId), text, { mode: 0o600 });
    });
  }

  /**
   * The file's name doesn't depend on the project, so the file is still found when the chat moves to another project.
   */
  private placeOf(chatId: string): string {
    return join(this.folder, `${createHash("sha256").update(chatId).digest("hex").slice(0, 32)}.json`);
  }
}

const byTime = ([, a]: [string, Kept], [, b]: [string, Kept]): number => a.modifiedAt - b.modifiedAt;

function put(
  messages: Messages,
  { id, draft, modifiedAt, includes = [], copyOf }: UnsentMessage,
  { isSent, windowId, pageId }: Pick<Kept, "isSent" | "windowId" | "pageId">,
): void {
  const gone = [id, ...includes];
  const isDraft = draft && !isSent;
  for (const [other, kept] of Object.entries(messages))
    if (gone.includes(other) || (!isDraft && gone.includes(kept.copyOf?.id ?? ""))) delete messages[other];
  if (draft) messages[id] = { draft, modifiedAt, copyOf, isSent, windowId, pageId };
}

/**
 * If the host doesn't confirm a message, the page stores a copy in the browser. This adds such a copy to the messages.
 */
function addBrowserCopy(messages: Messages, copy: BrowserCopy): void {
  const known = messages[copy.id];
  if (known && known.modifiedAt >= copy.modifiedAt) return;
  // The copy doesn't name its page. If the page isn't known here either, it counts as closed.
  const { isSent = false, pageId = "" } = known ?? {};
  put(messages, copy, { isSent, windowId: copy.windowId, pageId });
}
