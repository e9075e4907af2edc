/**
 * Each chat has a folder inside its project. A chat's messages form a tree, which the code in `history/` stores. A
 * separate file lists the project's chats. If that file is lost, the code in `records/` makes it again from the chats'
 * folders.
 */

import { randomUUID } from "node:crypto";
import { cp } from "node:fs/promises";
import { basename, join, sep } from "node:path";
import type { ChatMessage, ConversationSnapshot, PermissionMode } from "../../contract";
import type { Caller } from "../channels";
import { ignoreMissing } from "../storage/ignoreMissing";
import type { Project } from "../storage/knownProjects";
import { UNFINISHED } from "../storage/replaceFile";
import type { Seal, Seals } from "../storage/seals";
import { type ChatFolder, chatFolder, chatsFolder, type DataProfile } from "./chatFolder";
import type { ChatChange, ChatRecord, Chats, ListedChat, NewChat } from "./chats";
import { copyHistory } from "./history/copyHistory";
import type { History, HistoryEdit } from "./history/history";
import { HistoryFile } from "./history/historyFile";
import { type HistoryState, toSnapshot } from "./history/historyState";
import { checkLineage } from "./history/lineage";
import { HISTORY_FILE, OpenHistories } from "./history/openHistories";
import { StoredMessage } from "./history/storedMessage";
import { createLinkGuard, type LinkGuard } from "./linkGuard";
import { closeToOthers, makeFolder } from "./makeFolder";
import {
  type MovedProjects,
  type MovedProjectsOptions,
  openMovedProjects,
  recordsIn,
  renameIn,
} from "./movedProjects";
import { PlanOwners } from "./planOwners";
import { ChatRecords } from "./records/chatRecords";
import { createChatRights, rightsAsStored } from "./records/chatRights";
import { changeRecord, SideRecords } from "./sideRecords/sideRecords";
import type { UnsentMessages } from "./unsentMessages";

/** Programs that only read chats, such as the agent's search command, leave out the optional fields. */
export interface ChatsOptions {
  profile: DataProfile;
  newChatMode(): PermissionMode;
  unsent?: UnsentMessages;
  /** needed to check the permissions that are stored with chats */
  seals?: Seals;
  reportDamage(what: string): void;
  /** needed to notice moved and copied projects */
  movedProjects?: Pick<MovedProjectsOptions, "path" | "known" | "moved">;
}

export class OpenChats implements Chats {
  readonly sideRecords: SideRecords;
  readonly plans = new PlanOwners();
  /** The key is the project's id. */
  private readonly projects = new Map<string, { folder: string; records: Promise<ChatRecords> }>();
  private readonly histories: OpenHistories;
  private readonly started = new Set<string>();
  private readonly listeners: ((change: ChatChange) => void)[] = [];
  private readonly openListeners: ((project: Project) => void)[] = [];
  private readonly links: LinkGuard;
  private readonly movedProjects?: Promise<MovedProjects>;

  constructor(private readonly options: ChatsOptions) {
    this.sideRecords = new SideRecords(options.reportDamage);
    this.histories = new OpenHistories(
      options.reportDamage,
      undefined,
      async (folder) => (await this.movedProjects)?.prepareHistory(folder),
      (path) => {
        // A history can't be written if the user has renamed the project's folder. `isThere` finds the folder under
        // its new name and calls the `onLeft` listener below, which corrects the history's path.
        const known = options.movedProjects?.known;
        for (const [id, { folder }] of this.projects)
          if (path.startsWith(folder + sep)) known?.isThere(known.get(id));
      },
    );
    this.links = createLinkGuard(options.reportDamage);
    const { movedProjects, reportDamage } = options;
    if (!movedProjects) return;
    this.movedProjects = openMovedProjects({
      ...movedProjects,
      links: this.links,
      seal: ({ id }) => this.sealOf(id),
      reportDamage,
    });
    // Some histories may not be written yet. If the project's folder has moved, they are written to the new place.
    movedProjects.known.onLeft(({ folder }, left) => {
      const [from, to] = [left, folder].map((one) => chatsFolder(one, options.profile));
      this.histories.noteGone(from, left === folder ? undefined : to);
    });
  }

  get unsent(): UnsentMessages {
    if (!this.options.unsent) throw new Error("These chats are only read.");
    return this.options.unsent;
  }

  projectFolder(project: Project): string {
    // If the folder was just renamed, `isThere` finds it and corrects `project.folder`.
    this.options.movedProjects?.known.isThere(project);
    const folder = chatsFolder(project.folder, this.options.profile);
    this.links.clearProject(folder);
    return folder;
  }

  folder(project: Project, chatId: string): ChatFolder {
    const folder = chatFolder(this.projectFolder(project), chatId);
    this.links.clearChat(folder.path);
    return folder;
  }

  newChatMode(): PermissionMode {
    return this.options.newChatMode();
  }

  seal(project: Project): Seal {
    return this.sealOf(project.id);
  }

  private sealOf(projectId: string): Seal {
    const { seals } = this.options;
    if (!seals) throw new Error("Chats that are only read have no seals.");
    return seals(`project ${projectId}`);
  }

  makeProjectFolder(project: Project): Promise<void> {
    return makeFolder(this.projectFolder(project));
  }

  /**
   * If the project's folder was moved, this corrects the paths in its chats. If it's a copy of another project, its
   * chats get new ids.
   */
  async settle(project: Project): Promise<void> {
    const chats = this.projectFolder(project);
    const known = this.projects.get(project.id);
    await (await this.movedProjects)?.settle(project, chats);
    // The user may have replaced the folder by a backup. So the list of chats is compared with the chats that are there
    // now.
    if (known?.folder === chats) await known.records.then((records) => records.reconcile());
  }

  /**
   * Returns the records of a project's chats. They are read at the first call, and again if the project's folder was
   * moved.
   */
  of(project: Project): Promise<ChatRecords> {
    const { id } = project;
    const folder = this.projectFolder(project);
    const known = this.projects.get(id);
    if (known?.folder === folder) return known.records;
    const { seals, newChatMode } = this.options;
    const rights = seals ? createChatRights(this.sealOf(id), newChatMode) : rightsAsStored(newChatMode);
    const records = this.settle(project)
      .then(() => closeToOthers(folder))
      .then(() => ChatRecords.open(folder, rights, this.links));
    const opened = { folder, records };
    this.projects.set(id, opened);
    records.then(
      () => {
        for (const listener of this.openListeners) listener(project);
      },
      () => this.projects.get(id) === opened && this.projects.delete(id),
    );
    return records;
  }

  async record(project: Project, chatId: string): Promise<ChatRecord | null> {
    return (await this.of(project)).get(chatId) ?? null;
  }

  async records(project: Project): Promise<ListedChat[]> {
    return (await this.of(project)).list();
  }

  async create(project: Project, chat: NewChat, by?: Caller): Promise<ChatRecord> {
    const record = await (await this.of(project)).create(chat);
    // `leaveMark` writes the project's id beside its chats. That later shows whether the folder was copied.
    await this.options.movedProjects?.known.leaveMark(project);
    this.tell({ project, chatId: chat.id, by, isListChanged: true });
    return record;
  }

  async start(project: Project, chat: Omit<NewChat, "id">, text: string, page: Caller) {
    const [chatId, sentAs] = [randomUUID(), randomUUID()];
    await this.create(project, { ...chat, id: chatId });
    const message = { id: sentAs, draft: { text }, modifiedAt: Date.now() };
    await this.unsent.send(chatId, message, page);
    this.started.add(chatId);
    return { chatId, sentAs };
  }

  /**
   * Returns the open chats that agents have started and that aren't among `tabIds`. Such a chat has no tab if Vantre's
   * window was closed before it had stored its tabs.
   */
  async startedWithout(project: Project, tabIds: readonly string[]): Promise<ListedChat[]> {
    if (this.started.size === 0) return [];
    const all = (await this.of(project)).list();
    return all.filter(({ id, isOpen }) => isOpen && this.started.has(id) && !tabIds.includes(id));
  }

  async change(
    project: Project,
    chatId: string,
    changeIn: (record: ChatRecord) => Partial<ChatRecord>,
    by?: Caller,
  ): Promise<ChatRecord | null> {
    const records = await this.of(project);
    const before = records.get(chatId);
    if (!before) return null;
    const changes = changeIn(before);
    const storing = records.change(chatId, () => changes);
    // Running agents must follow a new permission mode at once, so listeners are told of it before it's stored. They
    // are told even if the stored mode stays the same, since running agents can have a different one.
    const { permissionMode } = changes;
    if (permissionMode !== undefined) this.tell({ project, chatId, by, permissionMode });
    const record = await storing;
    if (record && permissionMode === undefined) {
      const title = record.title === before.title ? undefined : record.title;
      const isListChanged = title !== undefined || record.sessionType !== before.sessionType;
      this.tell({ project, chatId, by, title, isListChanged });
    }
    return record;
  }

  /** All titles for existing chats come through here, so that none that the program made up replaces the user's. */
  async rename(
    project: Project,
    chatId: string,
    title: string,
    by: Caller,
    isMadeUp = false,
  ): Promise<boolean> {
    const record = await this.record(project, chatId);
    if (!record || (isMadeUp && record.isNamedByUser)) return false;
    const changes = { title, isNamedByUser: !isMadeUp, updatedAt: Date.now() };
    return (await this.change(project, chatId, () => changes, by)) !== null;
  }

  async close(project: Project, chatId: string, by?: Caller): Promise<boolean> {
    const record = await this.change(project, chatId, () => ({ isOpen: false, updatedAt: Date.now() }), by);
    const records = await this.of(project);
    if (records.current === chatId) await records.setCurrent(null);
    return record !== null;
  }

  setPermissionMode(project: Project, chatId: string, permissionMode: PermissionMode, by?: Caller) {
    return this.change(project, chatId, () => ({ permissionMode }), by);
  }

  async grant(project: Project, chatId: string, kind: string, value: unknown): Promise<void> {
    await this.change(project, chatId, (record) => withoutGrant(record, kind, value, [value]));
  }

  async withdrawGrant(project: Project, chatId: string, kind: string, value: unknown): Promise<void> {
    await this.change(project, chatId, (record) => withoutGrant(record, kind, value, []));
  }

  async history(project: Project, chatId: string): Promise<ConversationSnapshot> {
    return toSnapshot(await this.state(project, chatId));
  }

  /**
   * Returns the history. Its messages stay in the form in which they are stored, and each is only parsed when its
   * content is needed.
   */
  state(project: Project, chatId: string): Promise<HistoryState> {
    return this.histories.read(this.folder(project, chatId).path);
  }

  withHistory<Result>(
    project: Project,
    chatId: string,
    work: (history: History) => Promise<Result>,
  ): Promise<Result> {
    return this.histories.use(this.folder(project, chatId).path, work);
  }

  async writeHistory(project: Project, chatId: string, messages: ChatMessage[], activeBranchPath: string[]) {
    const content = { messages: messages.map(StoredMessage.of), activeBranchPath };
    checkLineage(content);
    return toSnapshot(await this.edit(project, chatId, () => content));
  }

  /** If the chat isn't in the project's list yet, it's added. */
  async edit(
    project: Project,
    chatId: string,
    edit: HistoryEdit,
    by?: Caller,
    turnToken?: string,
  ): Promise<HistoryState> {
    const records = await this.of(project);
    records.refuseDeleted(chatId);
    let isChanged = false;
    const history = await this.withHistory(project, chatId, (open) =>
      open.edit((now) => {
        const next = edit(now);
        isChanged = next !== undefined;
        return next;
      }),
    ).catch(async (error) => {
      // If the project's folder is gone, `makeFolder` throws an error that the user can understand.
      await makeFolder(this.projectFolder(project));
      throw error;
    });
    if (!isChanged) return history;
    const isListChanged = await records.touch(chatId);
    this.tell({ project, chatId, by, historyRevision: history.revision, turnToken, isListChanged });
    return history;
  }

  flush(project: Project, chatId: string): Promise<void> {
    return this.withHistory(project, chatId, (history) => history.flush());
  }

  flushAll(project: Project): Promise<void> {
    return this.histories.flush(this.projectFolder(project));
  }

  async remove(project: Project, chatId: string, by?: Caller, isMoved = false): Promise<void> {
    const records = await this.of(project);
    await this.histories.end(this.folder(project, chatId).path, async () => {
      await records.remove(chatId);
      return true;
    });
    this.tell({ project, chatId, by, isListChanged: true, isRemoved: true, isMoved });
  }

  async clearRemains(project: Project, chatId: string): Promise<void> {
    await (await this.of(project)).clearRemains(chatId);
  }

  /**
   * Call this when a chat's tab is closed. If the chat is empty, it's removed and this returns true. A chat stays if it
   * has a message, or if another window holds an unsent text for it.
   */
  async removeUnsent(project: Project, chatId: string, by?: Caller): Promise<boolean> {
    const records = await this.of(project);
    if (!records.get(chatId) || (await this.unsent.isNeeded(chatId, by?.windowId))) return false;
    let isUnsent = false;
    await this.histories.end(this.folder(project, chatId).path, async (history) => {
      isUnsent = history?.revision === 0;
      if (isUnsent) await records.remove(chatId, true);
      return isUnsent;
    });
    if (isUnsent) this.tell({ project, chatId, by, isListChanged: true, isRemoved: true, isUnsent });
    return isUnsent;
  }

  /**
   * Copies a chat under a new id, with its messages and attachments, but without the permissions that the user has
   * given in it.
   */
  async fork(project: Project, chatId: string, title: string, by?: Caller): Promise<ChatRecord | null> {
    const source = await this.record(project, chatId);
    if (!source) return null;
    const id = randomUUID();
    const from = this.folder(project, chatId).path;
    const to = this.folder(project, id).path;
    await makeFolder(to);
    const copy = new HistoryFile(join(to, HISTORY_FILE), this.options.reportDamage);
    await copyHistory(await this.state(project, chatId), copy, (text) =>
      text.replaceAll(basename(from), basename(to)),
    );
    for (const part of ["media", "tool-output", "records"])
      await cp(join(from, part), join(to, part), { recursive: true, filter: isWhole }).catch(ignoreMissing);
    const { permissionMode } = source;
    return this.create(project, { id, title, permissionMode }, by);
  }

  /**
   * Moves chats to another project. The permissions that the user has given in a chat don't move with it. All chats are
   * copied before the first is removed, so that a failure loses nothing. `rename` is called for each text that the
   * chats store, and puts in the new paths of files that move too.
   */
  async move(chatIds: string[], from: Project, to: Project, rename = (text: string) => text): Promise<void> {
    const records = await this.of(to);
    if (chatIds.some((id) => records.get(id))) throw new Error("The project has this chat already.");
    await this.sideRecords.whileCopied(
      chatIds.map((id) => [this.folder(from, id).path, this.folder(to, id).path]),
      async () => {
        try {
          for (const id of chatIds) await this.copy(id, from, to, rename);
        } catch (error) {
          // The chats are still in their old folder, so the copies are removed.
          for (const id of chatIds) await this.remove(to, id, undefined, true).catch(() => {});
          throw error;
        }
      },
    );
    // The agents of a chat have chats of their own, which `chatIds` lists after that chat. So the last chat is removed
    // first. If the program crashes here, no agent's chat is left without the chat that it belongs to.
    for (const chatId of chatIds.toReversed()) {
      await this.remove(from, chatId, undefined, true);
      this.tell({ project: to, chatId, isListChanged: true });
    }
  }

  private async copy(
    id: string,
    from: Project,
    to: Project,
    rename: (text: string) => string,
  ): Promise<void> {
    const [records, record] = [await this.of(to), await this.record(from, id)];
    if (!record) throw new Error(`There is no chat ${id} in ${from.folder}.`);
    const [source, target] = [this.folder(from, id).path, this.folder(to, id).path];
    // The record and the history aren't copied, but written anew below.
    const madeAnew = [HISTORY_FILE, "chat.json"].map((name) => join(source, name));
    await makeFolder(target);
    await cp(source, target, {
      recursive: true,
      filter: (path) => isWhole(path) && !madeAnew.some((file) => path.startsWith(file)),
    });
    const seal = { fits: this.seal(from).fits, make: this.seal(to).make };
    await renameIn(await recordsIn(join(target, "records")), (text, file) =>
      changeRecord(file, text, seal, rename),
    );
    const inJson = (path: string) => JSON.stringify(path).slice(1, -1);
    const copy = new HistoryFile(join(target, HISTORY_FILE), this.options.reportDamage);
    await copyHistory(await this.state(from, id), copy, (text) =>
      rename(text.replaceAll(inJson(source), () => inJson(target))),
    );
    // The record is read again, since the chat may have got a title meanwhile.
    const { grants: _grants, allowedCommands: _commands, ...kept } = (await this.record(from, id)) ?? record;
    await records.create({ id, title: kept.title });
    await records.change(id, () => kept);
  }

  /**
   * Call this before a project's folder is removed. It drops the project's chats from memory. Otherwise a new project
   * at the same path would show them.
   */
  async closeProject(project: Project): Promise<void> {
    await this.histories.forget(this.projectFolder(project));
    this.projects.delete(project.id);
  }

  async removeWithFolder(project: Project, removeFolder: () => Promise<unknown>): Promise<void> {
    const chats = await this.records(project);
    await this.closeProject(project);
    await removeFolder();
    for (const { id } of chats) this.tell({ project, chatId: id, isListChanged: true, isRemoved: true });
  }

  onChange(listener: (change: ChatChange) => void): void {
    this.listeners.push(listener);
  }

  onOpen(listener: (project: Project) => void): void {
    this.openListeners.push(listener);
  }

  private tell(change: ChatChange): void {
    for (const listener of this.listeners) listener(change);
  }
}

/** Whether a file is completely written. An unfinished file is about to be renamed, so copying it could fail. */
const isWhole = (path: string): boolean => !basename(path).startsWith(UNFINISHED);

/**
 * Returns the permissions that the user has given in the chat, without the given one and with those in `added` at the
 * end. So a permission that is given again isn't listed twice.
 */
function withoutGrant(
  { allowedCommands = [], grants = [] }: ChatRecord,
  kind: string,
  value: unknown,
  added: unknown[],
): Partial<ChatRecord> {
  if (kind === "bash")
    return { allowedCommands: [...allowedCommands.filter((one) => one !== value), ...added.map(String)] };
  const text = JSON.stringify(value);
  const others = grants.filter((one) => one.kind !== kind || JSON.stringify(one.value) !== text);
  return { grants: [...others, ...added.map((one) => ({ kind, value: one }))] };
}
