import type { TextChange, UnsavedText } from "../../../contract";
import { getProjectStorageItem, removeProjectStorageItem, setProjectStorageItem } from "../../core";
import { toSlashRelativePath } from "../paths/relativePaths";

/** The window does other work before it sends the next part of a large text. */
const PART_CHARACTERS = 100_000;
/** After a failure, such as a full disk or a host that is gone. */
const RETRY_MS = 1000;

const keyOf = (projectPath: string, path: string): string =>
  `edited-file:${toSlashRelativePath(projectPath, path)}`;

/** Only there when the host couldn't be told, or from before it kept these texts. */
function readBrowserCopy(projectPath: string, path: string): UnsavedText | null {
  const text = getProjectStorageItem<Partial<UnsavedText>>(projectPath, keyOf(projectPath, path));
  return typeof text?.modifiedAt === "number" ? { content: "", ...text, modifiedAt: text.modifiedAt } : null;
}

/** A page without a host has only the browser's storage. */
const host = () => (window.hostAPI as typeof window.hostAPI | undefined)?.ipc;

/** Those of the files that have unsaved text, of this window or an earlier one. */
export async function findKeptTexts(projectPath: string, paths: string[]): Promise<string[]> {
  if (paths.length === 0) return [];
  const asked = host()?.invoke("unsaved-text:find", projectPath, paths);
  const onDisk = new Set(await asked?.catch(() => null));
  return paths.filter((path) => onDisk.has(path) || readBrowserCopy(projectPath, path));
}

/** Putting the pieces of a large text together takes long. */
interface TextInPieces extends Omit<UnsavedText, "content"> {
  pieces: Iterable<string>;
}

/** Each part goes out by itself, so none ends amid a character. */
function* partsOf(pieces: Iterable<string>): Generator<string> {
  let part = "";
  for (const piece of pieces)
    for (let at = 0; at < piece.length; at += PART_CHARACTERS) {
      part += piece.slice(at, at + PART_CHARACTERS);
      if (part.length < PART_CHARACTERS) continue;
      const isCut = (part.charCodeAt(part.length - 1) & 0xfc00) === 0xd800;
      const end = part.length - Number(isCut);
      yield part.slice(0, end);
      part = part.slice(end);
    }
  yield part;
}

/** For a file that isn't open yet. */
export const keepText = (projectPath: string, path: string, text: UnsavedText): void =>
  new KeptText(projectPath, path, { read: () => text, tell() {} }).put(text);

interface Needs {
  /** what is to be kept now */
  read(): UnsavedText | null;
  /** where the text would outlive the window; null when it wouldn't */
  tell(place: "host" | "browser" | null): void;
}

/**
 * The copy of a file's unsaved text that outlives the window. It lies on the host's disk, which gets the text
 * once and then each change by itself.
 */
export class KeptText {
  /** of the text that the host's changes begin with; empty when it has none from here */
  private version = "";
  private unanswered = 0;
  /** made while the whole text is on its way */
  private laterChanges: TextChange[] | null = null;
  private isInBrowser = false;
  private retryTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly projectPath: string,
    private readonly path: string,
    private readonly needs: Needs,
  ) {}

  async load(): Promise<UnsavedText | null> {
    const inBrowser = readBrowserCopy(this.projectPath, this.path);
    this.isInBrowser = inBrowser !== null;
    const onDisk = await host()?.invoke("unsaved-text:read", this.projectPath, this.path);
    return inBrowser && inBrowser.modifiedAt >= (onDisk?.modifiedAt ?? 0) ? inBrowser : (onDisk ?? null);
  }

  put(text: UnsavedText | TextInPieces): void {
    if (this.retryTimer) return;
    this.version = crypto.randomUUID();
    this.laterChanges = [];
    void this.expect(this.sendWhole(text, this.version));
  }

  private async sendWhole(whole: UnsavedText | TextInPieces, version: string): Promise<void> {
    const { projectPath, path } = this;
    const ipc = host();
    if (!ipc) throw new Error("There is no host.");
    const { modifiedAt, older } = whole;
    let content = "";
    let ahead = -1;
    for (const part of partsOf("pieces" in whole ? whole.pieces : [whole.content])) {
      if (ahead >= 0) await ipc.invoke("unsaved-text:part", projectPath, path, version, content);
      if (version !== this.version) return;
      content = part;
      ahead++;
    }
    const kept = ipc.invoke(
      "unsaved-text:keep",
      projectPath,
      path,
      { content, modifiedAt, older },
      version,
      ahead,
    );
    const changes = this.laterChanges ?? [];
    this.laterChanges = null;
    if (changes.length > 0) this.change(changes, modifiedAt && Date.now());
    await kept;
  }

  /** False when the whole text has to be put first. */
  change(changes: TextChange[], modifiedAt: number): boolean {
    const { projectPath, path, version } = this;
    if (!version) return false;
    if (this.laterChanges) return this.laterChanges.push(...changes) > 0;
    void this.expect(host()?.invoke("unsaved-text:change", projectPath, path, version, changes, modifiedAt));
    return true;
  }

  forget(): void {
    const { projectPath, path } = this;
    this.close();
    this.removeBrowserCopy();
    host()
      ?.invoke("unsaved-text:keep", projectPath, path, null)
      .catch(() => {});
  }

  /** What the host hasn't confirmed may never reach it, now that the page goes. */
  flush(): void {
    if (this.unanswered > 0 || this.retryTimer) this.keepInBrowser();
  }

  close(): void {
    this.version = "";
    clearTimeout(this.retryTimer);
    this.retryTimer = undefined;
  }

  private async expect(answer: Promise<unknown> | undefined): Promise<void> {
    const { version } = this;
    this.unanswered++;
    const isTaken = await (answer ?? Promise.reject()).then(
      (taken) => taken !== false,
      () => null,
    );
    this.unanswered--;
    if (version !== this.version) return;
    if (isTaken === false) return this.putAgain();
    if (isTaken && this.unanswered > 0) return;
    if (isTaken) {
      this.removeBrowserCopy();
      return this.needs.tell("host");
    }
    this.version = "";
    if (host()) this.retryTimer ??= setTimeout(() => this.putAgain(), RETRY_MS);
    this.needs.tell(this.keepInBrowser() ? "browser" : null);
  }

  private putAgain(): void {
    this.retryTimer = undefined;
    const text = this.needs.read();
    if (text) this.put(text);
  }

  private keepInBrowser(): boolean {
    const text = this.needs.read();
    this.isInBrowser = true;
    return !text || setProjectStorageItem(this.projectPath, keyOf(this.projectPath, this.path), text);
  }

  private removeBrowserCopy(): void {
    if (this.isInBrowser) removeProjectStorageItem(this.projectPath, keyOf(this.projectPath, this.path));
    this.isInBrowser = false;
  }
}
