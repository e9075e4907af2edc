import type { LeftText, UnsavedText } from "../../../contract";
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
/** How long changes are gathered before the text is sent; longer for a very large text, which costs more to send. */
const PAUSE_MS = 1000;
const CHARACTERS_PER_MS = 1000;
/** How soon it's tried again after a failure, such as a full disk or a host that is gone. */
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

/** Texts in the browser's storage, from when the host couldn't keep them or hadn't yet. The newest comes last. */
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

/** Putting the pieces of a large text together takes long. They can be read once. */
export interface TextInPieces extends Omit<UnsavedText, "content"> {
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

/** Keeps unsaved text for a file that isn't open yet. */
export function keepText(projectPath: string, path: string, { pieces, ...rest }: TextInPieces): void {
  const content = [...pieces].join("");
  const kept = new KeptText(projectPath, path, { read: () => ({ ...rest, pieces: [content] }), tell() {} });
  kept.noteChange();
  void kept.send();
}

interface Needs {
  /** what is to be kept now */
  read(): TextInPieces | null;
  /** whether the text would outlive the window */
  tell(isKept: boolean): void;
}

/**
 * The copy of a file's unsaved text that outlives the window. The host's disk gets the whole text, a moment after the
 * first change that it doesn't have:
 *
 *     kept ──changed──> changed ──after a pause──> sending ──> kept
 *                          ^                          │
 *                          └────────changed───────────┴──the host can't──> inBrowser or onlyHere ──> kept
 */
type Stage = "kept" | "changed" | "sending" | "inBrowser" | "onlyHere";

export class KeptText {
  private stage: Stage = "kept";
  /** of the text that was sent last */
  private version = "";
  private length = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly projectPath: string,
    private readonly path: string,
    private readonly needs: Needs,
  ) {}

  /** What this window or one that is gone has left. */
  async load(): Promise<UnsavedText | null> {
    const { projectPath, path } = this;
    const copies = findBrowserCopies(projectPath, path);
    const ipc = host();
    if (!ipc) return copies.at(-1)?.text ?? null;
    const left = copies.map(({ text }) => text);
    const text = await ipc.invoke("unsaved-text:read", projectPath, path, left);
    // A page that has no host may go on writing.
    const now = findBrowserCopies(projectPath, path);
    for (const { key, text } of copies)
      if (now.some((one) => one.key === key && one.text.modifiedAt === text.modifiedAt))
        removeProjectStorageItem(projectPath, key);
    return text;
  }

  noteChange(): void {
    this.stage = "changed";
    this.timer ??= setTimeout(this.send, Math.max(PAUSE_MS, this.length / CHARACTERS_PER_MS));
  }

  /** Sends the text without waiting for the pause. */
  readonly send = async (): Promise<void> => {
    if (this.stage === "kept") return;
    const text = this.needs.read();
    if (!text) {
      this.forget();
      return this.needs.tell(true);
    }
    clearTimeout(this.timer);
    this.timer = undefined;
    if (this.stage === "changed") this.stage = "sending";
    const version = crypto.randomUUID();
    this.version = version;
    const isTaken = await this.sendWhole(text, version).then(
      () => true,
      () => false,
    );
    if (version === this.version) this.noteAnswer(isTaken);
  };

  private noteAnswer(isTaken: boolean): void {
    if (isTaken) {
      if (this.stage !== "changed") this.stage = "kept";
      removeProjectStorageItem(this.projectPath, this.browserKey);
    } else {
      this.keepInBrowser();
      if (host()) this.timer ??= setTimeout(this.send, RETRY_MS);
    }
    this.needs.tell(this.stage !== "onlyHere");
  }

  private async sendWhole({ pieces, ...rest }: TextInPieces, version: string): Promise<void> {
    const { projectPath, path } = this;
    const ipc = host();
    if (!ipc) throw new Error("There is no host.");
    let content = "";
    let ahead = -1;
    this.length = 0;
    for (const part of partsOf(pieces)) {
      if (ahead >= 0) await ipc.invoke("unsaved-text:part", projectPath, path, version, content);
      if (version !== this.version) return;
      content = part;
      this.length += part.length;
      ahead++;
    }
    await ipc.invoke("unsaved-text:keep", projectPath, path, { ...rest, content }, version, ahead);
  }

  forget(): void {
    const { projectPath, path } = this;
    this.close();
    this.stage = "kept";
    removeProjectStorageItem(projectPath, this.browserKey);
    host()
      ?.invoke("unsaved-text:keep", projectPath, path, null)
      .catch(() => {});
  }

  /** The page goes, and what the host hasn't confirmed may never reach it. */
  flush(): void {
    if (this.stage !== "kept") this.keepInBrowser();
  }

  close(): void {
    this.version = "";
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  /** Each text is put there once only: another page may have taken it up since. */
  private keepInBrowser(): void {
    if (this.stage === "inBrowser") return;
    const text = this.needs.read();
    if (!text) return this.forget();
    const { pieces, ...rest } = text;
    const copy: LeftText = { ...rest, content: [...pieces].join(""), windowId: windowId() };
    const isKept = setProjectStorageItem(this.projectPath, this.browserKey, copy);
    this.stage = isKept ? "inBrowser" : "onlyHere";
  }

  private get browserKey(): string {
    return keyOf(this.projectPath, this.path) + PAGE;
  }
}
