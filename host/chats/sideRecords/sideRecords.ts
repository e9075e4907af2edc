import { readFile } from "node:fs/promises";
import { dirname, sep } from "node:path";
import { ignoreMissing } from "../../storage/ignoreMissing";
import { patiently } from "../../storage/patiently";
import { moveAside } from "../../storage/readRecordFile";
import { removeFile } from "../../storage/removeFile";
import { replaceFile } from "../../storage/replaceFile";
import type { Seal } from "../../storage/seals";
import { type Fields, hasShape } from "../../storage/shapes";
import { makeFolder } from "../makeFolder";
import { fromSteppedJson, toSteppedJson } from "./steppedJson";

/**
 * Besides a chat's messages, Vantre stores records, such as one with the model that the user has chosen for the chat.
 * Each record is a JSON file. Some records have a seal, which proves that Vantre wrote them. Their files look like
 * this.
 */
const SEALED = /^\{"seal":"([\w-]+)","value":(.*)\}$/s;

/** A record's path within the project. The record's seal is only valid for this path. */
const nameOf = (path: string) => path.slice(path.lastIndexOf(`${sep}.vantre${sep}`) + 1);

const sealedText = (path: string, text: string, seal: Seal) =>
  `{"seal":"${seal.make(nameOf(path), text)}","value":${text}}`;

/** Changes a record's text, and seals it again if it was sealed. A text with a false seal isn't changed. */
export function changeRecord(
  path: string,
  text: string,
  seal: Seal,
  change: (text: string) => string,
): string {
  const [, stored, value] = SEALED.exec(text) ?? [];
  if (value === undefined) return change(text);
  return seal.fits(stored, nameOf(path), value) ? sealedText(path, change(value), seal) : text;
}

export class SideRecords {
  private readonly work = new Map<string, Promise<unknown>>();
  /**
   * Maps the old path of each moved folder to its new path. If the move has failed, the old path is mapped to itself.
   */
  private readonly moved = new Map<string, Promise<string>>();

  constructor(private readonly reportDamage: (what: string) => void = () => {}) {}

  /** returns null for a record that doesn't exist or is damaged */
  read(path: string, shape?: Fields): Promise<unknown> {
    return this.inOrder(path, async (path) => {
      const value = await this.load(path);
      if (value === null || !shape || hasShape(value, shape)) return value;
      await moveAside(path, new Error("it holds something else"), this.reportDamage);
      return null;
    });
  }

  private async load(path: string): Promise<unknown> {
    const text = await patiently(() => readFile(path, "utf8")).catch(ignoreMissing);
    return text === undefined ? null : this.parse(path, text);
  }

  private parse(path: string, text: string): Promise<unknown> {
    return fromSteppedJson(text).catch(async (error) => {
      await moveAside(path, error, this.reportDamage);
      return null;
    });
  }

  /** Writes a record, or deletes it if `value` is null. Sealed records must be read with `readSealed`. */
  async write(path: string, value: unknown, seal?: Seal): Promise<true> {
    await this.inOrder(path, (path) => store(path, value, seal));
    return true;
  }

  /** `isOwn` is false for a record that came with the project's folder or was changed by another program. */
  readSealed(path: string, seal: Seal): Promise<{ value: unknown; isOwn: boolean }> {
    return this.inOrder(path, async (path) => {
      const stored = await patiently(() => readFile(path, "utf8")).catch(ignoreMissing);
      if (stored === undefined) return { value: null, isOwn: true };
      const [, storedSeal, text = stored] = SEALED.exec(stored) ?? [];
      return { value: await this.parse(path, text), isOwn: seal.fits(storedSeal, nameOf(path), text) };
    });
  }

  merge(path: string, fields: Record<string, unknown>): Promise<true> {
    return this.change(path, (stored) => ({ ...(stored as object | null), ...fields }));
  }

  async change(path: string, change: (stored: unknown) => unknown): Promise<true> {
    await this.inOrder(path, async (path) => store(path, change(await this.load(path))));
    return true;
  }

  async writeFile(path: string, content: string): Promise<true> {
    await this.inOrder(path, async (path) => {
      await makeFolder(dirname(path));
      await replaceFile(path, content, { mode: 0o600 });
    });
    return true;
  }

  /**
   * Runs `copy`, which copies the folders. A record that is written meanwhile waits until the copy is done, and is then
   * stored in the new folder.
   */
  whileCopied(folders: [from: string, to: string][], copy: () => Promise<void>): Promise<void> {
    const copied = Promise.all(this.work.values()).then(copy);
    for (const [from, to] of folders) {
      this.moved.delete(to);
      this.moved.set(
        from,
        copied.then(
          () => to,
          () => from,
        ),
      );
    }
    return copied;
  }

  /** Runs the steps for a file one after another. If the file's folder was moved, the steps get the file's new path. */
  private inOrder<Result>(path: string, step: (path: string) => Promise<Result>): Promise<Result> {
    for (const [from, place] of this.moved)
      if (path.startsWith(from + sep))
        return place.then((to) => this.enqueue(to + path.slice(from.length), step));
    return this.enqueue(path, step);
  }

  private enqueue<Result>(path: string, step: (path: string) => Promise<Result>): Promise<Result> {
    const result = (this.work.get(path) ?? Promise.resolve()).then(() => step(path));
    const settled = result
      .catch(() => {})
      .then(() => {
        if (this.work.get(path) === settled) this.work.delete(path);
      });
    this.work.set(path, settled);
    return result;
  }
}

async function store(path: string, value: unknown, seal?: Seal): Promise<void> {
  if (value === null || value === undefined) return removeFile(path);
  await makeFolder(dirname(path));
  const text = await toSteppedJson(value);
  await replaceFile(path, seal ? sealedText(path, text, seal) : text, { mode: 0o600 });
}
