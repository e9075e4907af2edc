import { readFile, rm } from "node:fs/promises";
import { dirname } from "node:path";
import { replaceFile } from "../../storage/replaceFile";
import { makeFolder } from "../makeFolder";
import { fromSteppedJson, toSteppedJson } from "./steppedJson";

type SealOfText = (text: string) => string;

const SEALED = /^\{"seal":"([\w-]+)","value":(.*)\}$/s;

/** What a window keeps beside a chat's messages: one file for each, given back as it came. */
export class SideRecords {
  private readonly work = new Map<string, Promise<unknown>>();

  /** null for what was never stored, or was deleted */
  read(path: string): Promise<unknown> {
    return this.inOrder(path, async () => {
      const text = await readFile(path, "utf8").catch(() => null);
      return text === null ? null : fromSteppedJson(text);
    });
  }

  /** null deletes; what is written with a seal is read with `readSealed` */
  async write(path: string, value: unknown, seal?: SealOfText): Promise<true> {
    await this.inOrder(path, () => store(path, value, seal));
    return true;
  }

  /** `isOwn` says that it was stored with this seal, and not brought along or changed by somebody else. */
  readSealed(path: string, seal: SealOfText): Promise<{ value: unknown; isOwn: boolean }> {
    return this.inOrder(path, async () => {
      const stored = await readFile(path, "utf8").catch(() => null);
      if (stored === null) return { value: null, isOwn: true };
      const [, storedSeal, text = stored] = SEALED.exec(stored) ?? [];
      return { value: await fromSteppedJson(text), isOwn: storedSeal === seal(text) };
    });
  }

  /** Puts the fields over those that are there. */
  async merge(path: string, fields: Record<string, unknown>): Promise<true> {
    await this.inOrder(path, async () => {
      const text = await readFile(path, "utf8").catch(() => null);
      await store(path, { ...(text === null ? {} : ((await fromSteppedJson(text)) as object)), ...fields });
    });
    return true;
  }

  /** A file that isn't a record: its text is stored as it is. */
  async writeFile(path: string, content: string): Promise<true> {
    await this.inOrder(path, async () => {
      await makeFolder(dirname(path));
      await replaceFile(path, content);
    });
    return true;
  }

  /** What is asked of one file is done in the order in which it was asked. */
  private inOrder<Result>(path: string, step: () => Promise<Result>): Promise<Result> {
    const result = (this.work.get(path) ?? Promise.resolve()).then(step);
    const settled = result
      .catch(() => {})
      .then(() => {
        if (this.work.get(path) === settled) this.work.delete(path);
      });
    this.work.set(path, settled);
    return result;
  }
}

async function store(path: string, value: unknown, seal?: SealOfText): Promise<void> {
  if (value === null || value === undefined) return rm(path, { force: true });
  await makeFolder(dirname(path));
  const text = await toSteppedJson(value);
  await replaceFile(path, seal ? `{"seal":"${seal(text)}","value":${text}}` : text);
}
