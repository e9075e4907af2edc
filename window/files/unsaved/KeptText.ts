import type { LeftText, UnsavedText } from "../../../contract";
import { windowId } from "../../bridge";
import {
  findProjectStorageKeys,
  getProjectStorageItem,
  removeProjectStorageItem,
  setProjectStorageItem,
} from "../../core";
import { toSlashRelativePath } from "../paths/relativePaths";

/** Large texts are sent in parts of this size, so that the window can do other work in between. */
const PART_CHARACTERS = 100_000;
/**
 * How long changes are collected before the text is sent. Very large texts wait longer, because sending them costs
 * more.
 */
const PAUSE_MS = 1000;
const CHARACTERS_PER_MS = 1000;
/** How soon to try again after a failure, such as a full disk or a lost host. */
const RETRY_MS = 1000;

const keyOf = (projectPath: string, path: string): string =>
  `edited-file:${toSlashRelativePath(projectPath, path)}`;
/**
 * Each page uses its own keys. Otherwise two pages that lose the host at the same time would overwrite each other's
 * texts.
 */
const PAGE = `#${crypto.randomUUID()}`;
const OF_A_PAGE = /^#[0-9a-f-]{36}$/;

interface BrowserCopy {
  key: string;
  text: LeftText;
}

/**
 * Texts that were saved in the browser's storage because the host couldn't save them, or hadn't yet. The newest is
 * last.
 */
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

/** Undefined in a page without a host, which has only the browser's storage. */
const host = () => (window.hostAPI as typeof window.hostAPI | undefined)?.ipc;

/** Returns which of the files have unsaved text, from this window or an earlier one. */
export async function findKeptTexts(projectPath: string, paths: string[]): Promise<string[]> {
  if (paths.length === 0) return [];
  const asked = host()?.invoke("unsaved-text:find", projectPath, paths);
  const onDisk = new Set(await asked?.catch(() => null));
  return paths.filter((path) => onDisk.has(path) || findBrowserCopies(projectPath, path).length > 0);
}

/** A large text in pieces, because joining them is slow. The pieces can be read only once. */
export interface TextInPieces extends Omit<UnsavedText, "content"> {
  pieces: Iterable<string>;
}

/** Joins the pieces into parts to send. No part ends in the middle of a character. */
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

interface Needs {
  /** returns the text to save now */
  read(): TextInPieces | null;
  /** reports whether the text would survive closing the window */
  tell(isKept: boolean): void;
}

/**
 * Where the latest unsaved text of a file is kept. The host gets the whole text a moment after a change, so that it
 * outlives the window:
 *
 *     kept ──changed──> changed ──after a pause──> sending ──> kept
 *                          ^                          │
 *                          └────────changed───────────┴──the host can't──> inBrowser or onlyHere ──> kept
 */
type Stage = "kept" | "changed" | "sending" | "inBrowser" | "onlyHere";

export class KeptText {
  private stage: Stage = "kept";
  /** the version of the text that was last sent */
  private version = "";
  private length = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly projectPath: string,
    private readonly path: string,
    private readonly needs: Needs,
  ) {}

  /** Loads the text that this window or an earlier one has saved. */
  async load(): Promise<UnsavedText | null> {
    const { projectPath, path } = this;
    const copies = findBrowserCopies(projectPath, path);
    const ipc = host();
    if (!ipc) return copies.at(-1)?.text ?? null;
    const left = copies.map(({ text }) => text);
    const text = await ipc.invoke("unsaved-text:read", projectPath, path, left);
    // Deletes a copy only if it hasn't changed, because a page without a host may still be writing it.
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

  /** Sends the text at once. */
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

  /** Called when the page closes. Text that the host hasn't confirmed may be lost, so it's saved in the browser. */
  flush(): void {
    if (this.stage !== "kept") this.keepInBrowser();
  }

  close(): void {
    this.version = "";
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  /** Saves each text only once, because another page may have taken it over since. */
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
