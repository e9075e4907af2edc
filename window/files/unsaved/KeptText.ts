import type { LeftText, TextChange, UnsavedText } from "../../../contract";
import { windowId } from "../../bridge";
import {
  findProjectStorageKeys,
  getProjectStorageItem,
  removeProjectStorageItem,
  setProjectStorageItem,
} from "../../core";
import { toSlashRelativePath } from "../paths/relativePaths";

/** The window does other work before it sends the next part of a large text. */
const PART_CHARACTERS = 100_000;
/** After a failure, such as a full disk or a host that is gone. */
const RETRY_MS = 1000;

const keyOf = (projectPath: string, path: string): string =>
  `edited-file:${toSlashRelativePath(projectPath, path)}`;
/** Each page has keys of its own, or two that lose the host together would write over each other's. */
const PAGE = `#${crypto.randomUUID()}`;
const OF_A_PAGE = /^#[0-9a-f-]{36}$/;

interface BrowserCopy {
  key: string;
  text: LeftText;
}

/** Only there when the host couldn't be told, or from before it kept these texts. The newest comes last. */
function findBrowserCopies(projectPath: string, path: string): BrowserCopy[] {
  const start = keyOf(projectPath, path);
  const copies = findProjectStorageKeys(projectPath, start).flatMap((key): BrowserCopy[] => {
    const page = key.slice(start.length);
    if (page && !OF_A_PAGE.test(page)) return [];
    const text = getProjectStorageItem<Partial<LeftText>>(projectPath, key);
    if (typeof text?.modifiedAt !== "number") return [];
    return [{ key, text: { content: "", windowId: windowId(), ...text, modifiedAt: text.modifiedAt } }];
  });
  return copies.sort((a, b) => a.text.modifiedAt - b.text.modifiedAt);
}

/** A page without a host has only the browser's storage. */
const host = () => (window.hostAPI as typeof window.hostAPI | undefined)?.ipc;

/** Those of the files that have unsaved text, of this window or an earlier one. */
export async function findKeptTexts(projectPath: string, paths: string[]): Promise<string[]> {
  if (paths.length === 0) return [];
  const asked = host()?.invoke("unsaved-text:find", projectPath, paths);
  const onDisk = new Set(await asked?.catch(() => null));
  return paths.filter((path) => onDisk.has(path) || findBrowserCopies(projectPath, path).length > 0);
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
  /** of the last edit; a page that outlives its host holds nothing newer than that */
  private modifiedAt = 0;
  /** The present text is put there once only: another page may have taken it up since. */
  private browserCopy: "none" | "older" | "present" = "none";
  private isLoading = false;
  private isPutMeanwhile = false;
  private retryTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly projectPath: string,
    private readonly path: string,
    private readonly needs: Needs,
  ) {}

  async load(): Promise<UnsavedText | null> {
    const { projectPath, path } = this;
    const copies = findBrowserCopies(projectPath, path);
    const ipc = host();
    if (!ipc) return copies.at(-1)?.text ?? null;
    this.isLoading = true;
    try {
      const left = copies.map(({ text }) => text);
      const text = await ipc.invoke("unsaved-text:read", projectPath, path, left);
      // A page that has no host may go on writing.
      const now = findBrowserCopies(projectPath, path);
      for (const { key, text } of copies)
        if (now.some((one) => one.key === key && one.text.modifiedAt === text.modifiedAt))
          removeProjectStorageItem(projectPath, key);
      return text;
    } finally {
      this.isLoading = false;
      if (this.isPutMeanwhile) this.putAgain();
    }
  }

  put(text: UnsavedText | TextInPieces): void {
    this.noteEdit(text.modifiedAt);
    this.send(text);
  }

  private noteEdit(modifiedAt: number): void {
    this.modifiedAt = modifiedAt;
    if (this.browserCopy === "present") this.browserCopy = "older";
  }

  private send(text: UnsavedText | TextInPieces): void {
    // Or the host would lose what this window has left there before.
    this.isPutMeanwhile = this.isLoading;
    if (this.retryTimer || this.isLoading) return;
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
    this.noteEdit(modifiedAt);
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
    const text = this.read();
    if (text) this.send(text);
  }

  private read(): UnsavedText | null {
    const text = this.needs.read();
    return text && { ...text, modifiedAt: this.modifiedAt };
  }

  private keepInBrowser(): boolean {
    const text = this.browserCopy === "present" ? null : this.read();
    if (!text) return true;
    const copy: LeftText = { ...text, windowId: windowId() };
    const isKept = setProjectStorageItem(this.projectPath, this.browserKey, copy);
    if (isKept) this.browserCopy = "present";
    return isKept;
  }

  private removeBrowserCopy(): void {
    if (this.browserCopy !== "none") removeProjectStorageItem(this.projectPath, this.browserKey);
    this.browserCopy = "none";
  }

  private get browserKey(): string {
    return keyOf(this.projectPath, this.path) + PAGE;
  }
}
