import { dirname, sep } from "node:path";
import type { FileChange } from "../../../contract";
import { createTreeText } from "../../../contract/treeText";
import { statsOf } from "../../disk/statsOf";
import { createFolderWatch, type FolderWatch } from "./folderWatch";
import { type IgnoreRules, isIgnored, rulesBelow, rulesOfProject } from "./ignoreRules";
import { type EntryKind, listFolder } from "./listFolder";

export interface ProjectEvents {
  /** called with changes of single files and folders; a deleted folder is reported without its content */
  onChanges(changes: FileChange[]): void;
  /** called for other changes of the tree, such as new ignored entries or very many changes at once */
  onTreeChange(): void;
  /** called when the system can't watch more folders, so that some changes show late */
  onWatchLimit(): void;
}

interface Entry {
  kind: EntryKind;
  isIgnored: boolean;
  /** what a folder contains; null for a file, and for a folder whose content isn't in the tree */
  folder: Folder | null;
}

interface Folder {
  path: string;
  depth: number;
  rules: IgnoreRules;
  entries: Map<string, Entry>;
  identity: string;
  unwatch(): void;
}

const DEEPEST_LEVEL = 100;
/** At first, about this many entries are read. The other folders are read when the user opens them. */
const MOST_ENTRIES = 300_000;
/**
 * When the system reports a change in a folder, the folder is read again. Many reports often come together.
 * So the host waits until no report has come for this long, but no longer than `LONGEST_WAIT_MS`.
 */
const QUIET_MS = 40;
const LONGEST_WAIT_MS = 120;
const MOST_SINGLE_CHANGES = 300;
const POLL_MS = 5000;
/**
 * A missing folder can't be watched. So if the project's folder was deleted, the host checks this often whether it
 * exists again.
 */
const RETURN_POLL_MS = 2000;

/**
 * The tree of a project's files and folders, kept up to date with the disk. Reading a large project takes long, so this
 * runs in a thread.
 */
export class ProjectTree {
  private readonly watch: FolderWatch;
  private readonly folders = new Map<string, Folder>();
  /** The entries that may have changed. The key is their folder's path, the value contains their names. */
  private readonly hints = new Map<string, Set<string>>();
  private root: Folder;
  private checkTimer?: NodeJS.Timeout;
  private firstHintAt = 0;
  private entryCount = 0;
  private pollTimer?: NodeJS.Timeout;
  private returnTimer?: NodeJS.Timeout;

  /** Without `events`, the tree isn't kept up to date. */
  constructor(
    private readonly rootPath: string,
    private readonly events: ProjectEvents | null,
  ) {
    this.watch = events
      ? createFolderWatch(rootPath, (folder, name) => (folder ? this.note(folder, name) : this.noteAll()))
      : NO_WATCH;
    this.root = this.enter(rootPath, null, 0);
  }

  reread(): void {
    this.leave(this.root);
    this.root = this.enter(this.rootPath, null, 0);
  }

  /**
   * Returns the tree of a folder as text. If the folder isn't in the project's tree, for example because it's ignored,
   * only its direct entries are read.
   */
  toText(path: string): Uint8Array<ArrayBuffer> {
    const text = createTreeText(path, sep);
    const write = (entries: Map<string, Entry>): void => {
      for (const [name, { kind, isIgnored, folder }] of inOrder(entries)) {
        text.entry(name, kind !== "file", isIgnored);
        if (folder) write(folder.entries);
        if (kind !== "file") text.endFolder();
      }
    };
    const known = this.folders.get(path);
    const listed = known ? [] : (listFolder(path) ?? []);
    write(
      known?.entries ??
        new Map([...listed].map(([name, kind]) => [name, { kind, isIgnored: true, folder: null }])),
    );
    return text.toBytes();
  }

  /** Whether changes of this file are told. Those in ignored folders and outside of the project aren't. */
  tellsOf(file: string): boolean {
    return this.folders.has(dirname(file));
  }

  close(): void {
    clearTimeout(this.checkTimer);
    clearInterval(this.pollTimer);
    clearInterval(this.returnTimer);
    this.leave(this.root);
  }

  private enter(path: string, above: IgnoreRules | null, depth: number): Folder {
    // The folder is watched before it's read, so that no change in between is missed.
    const unwatch = this.watch.add(path) ?? this.poll();
    const names = listFolder(path) ?? new Map<string, EntryKind>();
    this.entryCount += names.size;
    const folder: Folder = {
      path,
      depth,
      rules: above ? rulesBelow(above, path, names.has(".gitignore")) : rulesOfProject(path),
      entries: new Map(),
      identity: identityOf(path),
      unwatch,
    };
    this.folders.set(path, folder);
    for (const [name, kind] of names) folder.entries.set(name, this.makeEntry(folder, name, kind));
    return folder;
  }

  private makeEntry(parent: Folder, name: string, kind: EntryKind): Entry {
    const ignored = isIgnored(parent.rules, name, kind !== "file");
    if (kind === "file") return ignored ? IGNORED_FILE : PLAIN_FILE;
    const isTooMuch = kind === "folder" && this.entryCount > MOST_ENTRIES;
    const enters = kind === "folder" && !ignored && !isTooMuch && parent.depth < DEEPEST_LEVEL;
    return {
      kind,
      isIgnored: ignored || isTooMuch,
      folder: enters ? this.enter(pathIn(parent, name), parent.rules, parent.depth + 1) : null,
    };
  }

  private leave(folder: Folder): void {
    folder.unwatch();
    this.entryCount -= folder.entries.size;
    this.folders.delete(folder.path);
    for (const entry of folder.entries.values()) if (entry.folder) this.leave(entry.folder);
  }

  private note(folder: string, name: string | null): void {
    const names = this.hints.get(folder) ?? new Set();
    this.hints.set(folder, names);
    if (name !== null) names.add(name);
    const now = Date.now();
    if (!this.checkTimer) this.firstHintAt = now;
    clearTimeout(this.checkTimer);
    const wait = Math.min(QUIET_MS, Math.max(0, this.firstHintAt + LONGEST_WAIT_MS - now));
    this.checkTimer = setTimeout(() => this.check(), wait);
  }

  private noteAll(): void {
    for (const path of this.folders.keys()) this.note(path, null);
  }

  /**
   * Called when the system can't watch more folders. From then on, the whole tree is checked at regular intervals. This
   * finds new and deleted entries, but no changed content.
   */
  private poll(): () => void {
    if (!this.pollTimer) {
      this.events?.onWatchLimit();
      this.pollTimer = setInterval(() => this.noteAll(), POLL_MS);
    }
    return () => {};
  }

  private check(): void {
    this.checkTimer = undefined;
    const found: Found = { changes: [], treeChanged: false };
    // Outer folders come first. If one of them was replaced, the folders inside it needn't be compared.
    const hints = [...this.hints].sort(([a], [b]) => a.length - b.length);
    this.hints.clear();
    for (const [path, names] of hints) {
      const folder = this.folders.get(path);
      if (folder) this.compare(folder, names, found);
    }
    const contentOnly = found.changes.filter(({ type }) => type === "change");
    const isMuch = found.changes.length - contentOnly.length > MOST_SINGLE_CHANGES;
    const changes = isMuch ? contentOnly : found.changes;
    if (changes.length > 0) this.events?.onChanges(changes);
    if (isMuch || found.treeChanged) this.events?.onTreeChange();
  }

  private awaitReturn(found: Found): void {
    if (this.returnTimer) return;
    found.changes.push({ type: "delete", path: this.rootPath });
    this.returnTimer = setInterval(() => {
      if (!listFolder(this.rootPath)) return;
      clearInterval(this.returnTimer);
      this.returnTimer = undefined;
      this.reread();
      this.events?.onTreeChange();
    }, RETURN_POLL_MS);
  }

  /** Brings a folder's entries up to date. `touched` are the names of entries that may have changed. */
  private compare(folder: Folder, touched: Set<string>, found: Found): void {
    const names = listFolder(folder.path);
    if (!names) {
      // A deleted folder is reported when its parent folder is compared. The project's own folder has no parent in this
      // tree, so its deletion is reported here.
      if (folder === this.root) this.awaitReturn(found);
      return;
    }
    const isReplaced = folder === this.root && identityOf(folder.path) !== folder.identity;
    if (touched.has(".gitignore") || isReplaced) {
      for (const name of touched)
        if (names.get(name) === "file" && folder.entries.has(name))
          found.changes.push({ type: "change", path: pathIn(folder, name) });
      this.reread();
      found.treeChanged = true;
      return;
    }
    for (const [name, entry] of folder.entries) {
      const isSame =
        names.get(name) === entry.kind &&
        !(entry.folder && touched.has(name) && identityOf(entry.folder.path) !== entry.folder.identity);
      if (isSame) continue;
      if (entry.folder) this.leave(entry.folder);
      folder.entries.delete(name);
      found.changes.push({ type: "delete", path: pathIn(folder, name) });
    }
    for (const [name, kind] of names) {
      const known = folder.entries.get(name);
      if (!known) {
        const entry = this.makeEntry(folder, name, kind);
        folder.entries.set(name, entry);
        reportNew(pathIn(folder, name), entry, found);
      } else if (kind === "file" && touched.has(name))
        found.changes.push({ type: "change", path: pathIn(folder, name) });
    }
  }
}

interface Found {
  changes: FileChange[];
  treeChanged: boolean;
}

/**
 * Reports a new entry, and everything in it. A `FileChange` can't say that an entry is ignored. So if one is, the whole
 * tree is sent.
 */
function reportNew(path: string, { kind, isIgnored, folder }: Entry, found: Found): void {
  if (isIgnored) {
    found.treeChanged = true;
    return;
  }
  found.changes.push({ type: kind === "file" ? "addFile" : "addDir", path });
  for (const [name, entry] of folder?.entries ?? []) reportNew(path + sep + name, entry, found);
}

/** All files share these two objects to save memory, since most entries are files. */
const PLAIN_FILE: Entry = { kind: "file", isIgnored: false, folder: null };
const IGNORED_FILE: Entry = { kind: "file", isIgnored: true, folder: null };
const NO_WATCH: FolderWatch = { add: () => () => {} };
const pathIn = ({ path }: Folder, name: string) => (path.endsWith(sep) ? path + name : path + sep + name);

/**
 * Distinguishes a folder from a later one with the same path. The system reuses inode numbers, so the time of creation
 * is added.
 */
function identityOf(path: string): string {
  const stats = statsOf(path);
  return `${stats?.ino} ${stats?.birthtimeMs}`;
}

const inOrder = <Value>(entries: Map<string, Value>) =>
  [...entries].sort(([a], [b]) => (a < b ? -1 : a > b ? 1 : 0));
