import { existsSync } from "node:fs";
import { readdir, readFile, rm, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { hostText } from "../../../contract";
import { inSteps } from "../../async/createPause";
import { ignoreMissing } from "../../storage/ignoreMissing";
import { patiently } from "../../storage/patiently";
import { rename } from "../../storage/rename";
import { replaceFile } from "../../storage/replaceFile";
import { soundFields } from "../../storage/shapes";
import { chatFolder, isFileName } from "../chatFolder";
import type { ChatRecord, ListedChat, NewChat } from "../chats";
import { HISTORY_FILE } from "../history/openHistories";
import type { LinkGuard } from "../linkGuard";
import { makeFolder, writeTrouble } from "../makeFolder";
import type { ChatRights } from "./chatRights";
import { CHAT_RECORD, INDEX_FILE, type IndexContent, isChatRecord, RecordIndex } from "./recordIndex";

/** Vantre's window replaces this title by a generated one. */
const DEFAULT_TITLE = "Chat";
export const CHAT_FILE = "chat.json";
const TOUCH_DELAY_MS = 1000;
/**
 * If chats are missing from the list, they are read from their folders. This many folders are read at a time, so that
 * other work gets its turn in between.
 */
const READ_AT_ONCE = 16;
/**
 * A chat may be closed before its first message is sent. Its attachments are kept for this long, since the user can
 * open its tab again.
 */
const KEEP_ABANDONED_MS = 7 * 24 * 60 * 60 * 1000;

/**
 * Keeps the list of a project's chats. Each chat has a folder with its history and its record, which holds the title,
 * the dates and more. The index file repeats all records, so that the list opens quickly.
 * Some folders have neither a record nor a history. They only hold the attachments of a message that wasn't sent.
 */
export class ChatRecords {
  /** chats that are about to get their first message; they are only in memory, and not in the list */
  private readonly unstored = new Map<string, ChatRecord>();
  private readonly touched = new Set<string>();
  private touchTimer?: NodeJS.Timeout;
  /** chats whose rights (the permission mode and the user's grants) were checked since the program started */
  private readonly checked = new Set<string>();
  /** chats removed since the program started; one in which nothing was sent may come back when its tab is reopened */
  private readonly removed = new Map<string, { isUnsent: boolean }>();
  private writing: Promise<void> = Promise.resolve();

  private constructor(
    private readonly folder: string,
    private readonly index: RecordIndex,
    private readonly content: IndexContent,
    private readonly rights: ChatRights,
    private readonly links: LinkGuard,
  ) {}

  static async open(folder: string, rights: ChatRights, links: LinkGuard): Promise<ChatRecords> {
    const index = new RecordIndex(join(folder, INDEX_FILE));
    const records = new ChatRecords(folder, index, await index.read(), rights, links);
    const reconciled = records.reconcile();
    // Without an index, the list is empty until all folders are read, so this waits for that.
    if (records.content.chats.size === 0) await reconciled;
    else reconciled.catch(() => {});
    return records;
  }

  /**
   * Returns a chat's record. A record can come from somebody else, with a copied project, so its permission mode and
   * grants are checked first. This happens here and not in `list`, where checking thousands of chats would take too
   * long.
   */
  get(chatId: string): ChatRecord | undefined {
    const record = this.content.chats.get(chatId);
    if (!record) return this.unstored.get(chatId);
    if (this.checked.has(chatId)) return record;
    this.checked.add(chatId);
    const checked = this.rights.checked(record);
    this.content.chats.set(chatId, checked);
    return checked;
  }

  /**
   * Returns the records of these chats. Those that aren't in the list are read from their folders, since Vantre's
   * window closes the tabs of chats that aren't found.
   */
  async find(chatIds: string[]): Promise<ChatRecord[]> {
    const found = await Promise.all(chatIds.map((id) => this.get(id) ?? this.recover(id)));
    return found.filter((record) => record !== null);
  }

  /** Newest first. */
  list(): ListedChat[] {
    return [...this.content.chats.values()].sort(
      (a, b) => b.updatedAt - a.updatedAt || (a.id < b.id ? -1 : 1),
    );
  }

  get current(): string | null {
    return this.content.current;
  }

  /** Makes a record in memory for a chat that is about to get its first message. */
  expect(chatId: string, title = DEFAULT_TITLE): void {
    this.refuseDeleted(chatId);
    if (!this.get(chatId)) this.unstored.set(chatId, this.make({ id: chatId, title }));
    this.content.current = chatId;
  }

  /** Throws if the chat was deleted or moved, so that running work can't bring it back. */
  refuseDeleted(chatId: string): void {
    if (this.isDeleted(chatId)) throw new Error(hostText("chatDeleted"));
  }

  isDeleted(chatId: string): boolean {
    return this.removed.get(chatId)?.isUnsent === false && !this.get(chatId);
  }

  /** If the chat is stored already, nothing changes. */
  async create(chat: NewChat): Promise<ChatRecord> {
    const known = this.get(chat.id);
    const expected = this.unstored.get(chat.id);
    if (known && known !== expected) return known;
    const title = expected && expected.title !== DEFAULT_TITLE ? expected.title : chat.title;
    const permissionMode = chat.permissionMode ?? expected?.permissionMode;
    const record = this.make({ ...chat, title, permissionMode });
    if (record.isOpen) this.content.current = chat.id;
    return this.store(record);
  }

  private make({ permissionMode, ...chat }: NewChat): ChatRecord {
    const now = Date.now();
    return {
      ...chat,
      createdAt: now,
      updatedAt: now,
      isOpen: !chat.sessionType,
      permissionMode: permissionMode ?? this.rights.newChatMode(),
    };
  }

  async change(
    chatId: string,
    changeIn: (record: ChatRecord) => Partial<ChatRecord>,
  ): Promise<ChatRecord | null> {
    const record = this.get(chatId);
    return record ? this.store({ ...record, ...changeIn(record) }) : null;
  }

  async setCurrent(chatId: string | null): Promise<void> {
    this.content.current = chatId;
    await this.index.add({ current: chatId });
  }

  private async store(changed: ChatRecord): Promise<ChatRecord> {
    if (!isChatRecord(changed)) throw new Error("A chat needs an id that can name a folder, and a title.");
    const record = this.rights.sealed(changed);
    this.unstored.delete(record.id);
    this.removed.delete(record.id);
    this.content.chats.set(record.id, record);
    await this.inOrder(async () => {
      const latest = this.content.chats.get(record.id);
      if (!latest) return;
      const { path } = chatFolder(this.folder, record.id);
      this.links.clearChat(path);
      await makeFolder(path);
      await replaceFile(join(path, CHAT_FILE), JSON.stringify(latest, null, 2));
      await this.index.add({ chat: latest }, { current: this.content.current });
    }).catch((error) => {
      throw writeTrouble(error, chatFolder(this.folder, record.id).path);
    });
    return record;
  }

  /** Runs writes one after another. Otherwise an older record could replace a newer one on the disk. */
  private inOrder<Result>(work: () => Promise<Result>): Promise<Result> {
    const done = this.writing.then(work);
    this.writing = done.then(
      () => {},
      () => {},
    );
    return done;
  }

  /**
   * Call this after a chat's history has changed. It updates the chat's date. If the chat isn't in the list yet, it's
   * added, and the result is true.
   */
  async touch(chatId: string): Promise<boolean> {
    const record = this.content.chats.get(chatId);
    if (!record) {
      this.expect(chatId);
      await this.change(chatId, () => ({ updatedAt: Date.now() }));
      return true;
    }
    this.content.chats.set(chatId, { ...record, updatedAt: Date.now() });
    this.touched.add(chatId);
    this.touchTimer ??= setTimeout(() => this.writeTouched().catch(() => {}), TOUCH_DELAY_MS).unref();
    return false;
  }

  private async writeTouched(): Promise<void> {
    this.touchTimer = undefined;
    // The project's folder may have been replaced by another project's in the meantime. So a chat is only written if
    // its folder is still there.
    const chats = [...this.touched].flatMap((id) =>
      existsSync(chatFolder(this.folder, id).path) ? (this.content.chats.get(id) ?? []) : [],
    );
    this.touched.clear();
    await this.index.add(...chats.map((chat) => ({ chat })));
  }

  /** Removes a chat. Its folder is renamed first, so that a crash can't leave half a chat. */
  remove(chatId: string, keepsFiles = false): Promise<void> {
    return this.inOrder(async () => {
      const { path, media } = chatFolder(this.folder, chatId);
      const removed = join(this.folder, `${REMOVED}${chatId}-${Date.now()}`);
      const files = keepsFiles ? await readdir(media).catch(ignoreMissing) : [];
      if (files?.length) await rm(join(path, CHAT_FILE), { force: true });
      else await rename(path, removed).catch(ignoreMissing);
      this.removed.set(chatId, { isUnsent: keepsFiles });
      this.unstored.delete(chatId);
      this.content.chats.delete(chatId);
      if (this.content.current === chatId) this.content.current = null;
      // Changes are usually added at the end of the index. Here it's rewritten, so that the deleted chat's title
      // doesn't stay in it.
      await this.index.replace(this.content);
      rm(removed, { recursive: true, force: true }).catch(() => {});
    });
  }

  /** Work that was still running when a chat was removed may have written new files for it. This deletes them. */
  clearRemains(chatId: string): Promise<void> {
    return this.inOrder(async () => {
      if (!this.removed.has(chatId) || this.get(chatId)) return;
      await rm(chatFolder(this.folder, chatId).path, { recursive: true, force: true });
    });
  }

  /** Corrects the list so that it agrees with the folders. */
  async reconcile(): Promise<{ added: number; removed: number }> {
    const { chats } = this.content;
    const listed = [...chats.keys()];
    const removedBefore = [...this.removed.keys()];
    // A new chat is in the list before its folder is made. So this waits until the writes that have begun are done.
    const names = await this.inOrder(async () => (await readdir(this.folder).catch(ignoreMissing)) ?? []);
    // If a deleted chat's folder is back, for example from a backup, the chat may be listed again.
    for (const id of removedBefore) if (names.includes(`chat-${id}`)) this.removed.delete(id);
    const ids = new Set<string>();
    const unknown: string[] = [];
    await inSteps(names, (name) => {
      if (name.startsWith(REMOVED))
        rm(join(this.folder, name), { recursive: true, force: true }).catch(() => {});
      if (!name.startsWith("chat-")) return;
      const id = name.slice(5);
      ids.add(id);
      if (!chats.has(id) && !this.unstored.has(id) && isFileName(id)) unknown.push(id);
    });
    const gone = listed.filter((id) => !ids.has(id) && chats.delete(id));
    let added = 0;
    while (unknown.length) {
      const asked = unknown.splice(0, READ_AT_ONCE);
      const found = await this.find(asked);
      for (const record of found) {
        if (this.get(record.id) || this.removed.has(record.id)) continue;
        chats.set(record.id, record);
        added++;
      }
      for (const id of asked) if (!found.some((record) => record.id === id)) await this.clearAbandoned(id);
    }
    if (this.content.current && gone.includes(this.content.current)) this.content.current = null;
    if (gone.length || added) await this.index.replace(this.content).catch(() => {});
    return { added, removed: gone.length };
  }

  /** Deletes the attachments of a chat that was closed before its first message and not opened again. */
  private async clearAbandoned(chatId: string): Promise<void> {
    const { path, media } = chatFolder(this.folder, chatId);
    const [names, files] = await Promise.all([readdir(path), stat(media)]).catch(() => []);
    const isAbandoned = names?.every((name) => name === basename(media) || name === "records");
    if (!isAbandoned || !files || files.mtimeMs > Date.now() - KEEP_ABANDONED_MS) return;
    await rm(path, { recursive: true, force: true }).catch(() => {});
  }

  private async recover(id: string): Promise<ChatRecord | null> {
    const { path } = chatFolder(this.folder, id);
    const [stored, history] = await Promise.all([
      patiently(() => readFile(join(path, CHAT_FILE), "utf8"))
        .then((text) => soundFields(JSON.parse(text), CHAT_RECORD) as Partial<ChatRecord>)
        .catch(() => null),
      stat(join(path, HISTORY_FILE)).catch(() => null),
    ]);
    if (!stored && !history) return null;
    const record = this.rights.checked({ ...this.make({ id, title: DEFAULT_TITLE }), ...stored, id });
    const changedAt = history?.mtimeMs ?? record.updatedAt;
    return { ...record, updatedAt: Math.max(stored?.updatedAt ?? 0, Math.floor(changedAt)) };
  }
}

const REMOVED = "removed-";
