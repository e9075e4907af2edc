import { createHash } from "node:crypto";
import { mkdir, readdir, readFile, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { LeftText, UnsavedText } from "../../../contract";
import { createQueues } from "../../async/inOrder";
import type { Project } from "../../storage/knownProjects";
import { moveAside } from "../../storage/readRecordFile";
import { replaceFile } from "../../storage/replaceFile";

const PRIVATE = { mode: 0o600 };
/** A stored text's name: a hash of the file's path, and the window's id. Unfinished and damaged files don't match. */
const ENTRY_NAME = /^([0-9a-f]+)@([^.]+)$/;

interface Head {
  modifiedAt: number;
  /** in bytes */
  length: number;
  olderLength?: number;
}

interface Services {
  isOpen(windowId: string): boolean;
  reportDamage(what: string): void;
}

/** the unsaved text of one file in one window */
interface Entry extends UnsavedText {
  place: string;
  isOwn: boolean;
  /** its window was closed */
  isLeft: boolean;
}

/**
 * Stores the unsaved texts of files. Each window has its own copy of a file's text, so that two windows don't overwrite
 * each other's.
 *
 * A copy is a line of JSON (`Head`), the text, and perhaps `older`: another text that the user may still want. The
 * parameter `file` is always a path within the project.
 */
export function openUnsavedTexts(folder: string, { isOpen, reportDamage }: Services) {
  const inOrder = createQueues();
  /** the pieces of large texts that haven't arrived completely */
  const coming = new Map<string, { version: string; parts: Buffer[] }>();

  /**
   * By the path of a window's copy: the copies of closed windows from which this window got its text (`first`) and the
   * `older` text. They are deleted once the window has stored the texts itself.
   */
  const takenOver = new Map<string, { first: string[]; older: string[] }>();
  /** by the path of a window's copy: the time of a text that this window shows, but another open window stores */
  const shown = new Map<string, number>();

  const folderOf = ({ id }: Project) => join(folder, hash(id));
  const placeOf = (windowId: string, project: Project, file: string) =>
    join(folderOf(project), `${hash(file)}@${encodeURIComponent(windowId).replaceAll(".", "%2E")}`);

  async function readEntry(place: string): Promise<UnsavedText | null> {
    const bytes = await readFile(place).catch(missingAsNull);
    try {
      return bytes && parse(bytes);
    } catch (error) {
      await moveAside(place, error as Error, reportDamage);
      return null;
    }
  }

  async function readEntries(windowId: string, project: Project, file: string): Promise<Entry[]> {
    const parent = folderOf(project);
    const wanted = hash(file);
    const own = placeOf(windowId, project, file);
    const entries = await Promise.all(
      ((await readdir(parent).catch(missingAsNull)) ?? []).map(async (name) => {
        const [, of, id] = name.match(ENTRY_NAME) ?? [];
        const place = join(parent, name);
        const text = of === wanted && (await inOrder(place, () => readEntry(place)));
        const isLeft = !isOpen(decodeURIComponent(id));
        return text ? [{ ...text, place, isOwn: place === own, isLeft }] : [];
      }),
    );
    return entries.flat().sort((a, b) => Number(b.isOwn) - Number(a.isOwn) || b.modifiedAt - a.modifiedAt);
  }

  async function dropTakenOver(place: string, text: UnsavedText | null): Promise<void> {
    const { first = [], older = [] } = takenOver.get(place) ?? {};
    const isOlderKept = !text || text.older !== undefined;
    takenOver.delete(place);
    for (const other of isOlderKept ? [...first, ...older] : first) await rm(other, { force: true });
  }

  async function write(place: string, text: Buffer[], { older, modifiedAt }: UnsavedText): Promise<void> {
    const length = text.reduce((sum, part) => sum + part.length, 0);
    const olderBytes = older === undefined ? undefined : Buffer.from(older);
    const olderLength = olderBytes?.length;
    const head = `${JSON.stringify({ modifiedAt, length, olderLength } satisfies Head)}\n`;
    await mkdir(dirname(place), { recursive: true, mode: 0o700 });
    await replaceFile(place, [Buffer.from(head), ...text, olderBytes ?? Buffer.alloc(0)], PRIVATE);
  }

  /**
   * Stores a text that a window left in the browser because it couldn't reach the host. A newer text in the host stays.
   */
  function takeIn(place: string, text: LeftText): Promise<void> {
    return inOrder(place, async () => {
      const known = await readEntry(place);
      if (!known || known.modifiedAt <= text.modifiedAt)
        await write(place, [Buffer.from(text.content)], text);
    });
  }

  return {
    async find(project: Project, files: string[]): Promise<string[]> {
      const names = (await readdir(folderOf(project)).catch(missingAsNull)) ?? [];
      const known = new Set(names.map((name) => name.match(ENTRY_NAME)?.[1]));
      return files.filter((file) => known.has(hash(file)));
    },

    /**
     * Returns the window's own text, or else the newest of another window. `older` is a second text that the user may
     * still want.
     */
    async read(
      windowId: string,
      project: Project,
      file: string,
      inBrowser: LeftText[] = [],
    ): Promise<UnsavedText | null> {
      for (const one of inBrowser) await takeIn(placeOf(one.windowId, project, file), one);
      const [text, ...others] = await readEntries(windowId, project, file);
      if (!text) return null;
      const left = others.filter(({ isLeft }) => isLeft);
      const isSame = ({ content }: Entry) => content === text.content;
      const other = text.older === undefined ? left.find((one) => !isSame(one)) : undefined;
      takenOver.set(placeOf(windowId, project, file), {
        first: [text, ...left.filter(isSame)]
          .filter(({ isLeft, isOwn }) => isLeft && !isOwn)
          .map(({ place }) => place),
        older: other ? [other.place] : [],
      });
      if (!text.isOwn && !text.isLeft) shown.set(placeOf(windowId, project, file), text.modifiedAt);
      const { content, modifiedAt, older = other?.content } = text;
      return { content, modifiedAt, older };
    },

    addPart(windowId: string, project: Project, file: string, version: string, part: string): void {
      const place = placeOf(windowId, project, file);
      const known = coming.get(place);
      const text = known?.version === version ? known : { version, parts: [] };
      coming.set(place, text);
      text.parts.push(Buffer.from(part));
    },

    async keep(
      windowId: string,
      project: Project,
      file: string,
      text: UnsavedText | null,
      version = "",
      pieces = 0,
    ): Promise<void> {
      const place = placeOf(windowId, project, file);
      const ahead = coming.get(place);
      const parts = ahead?.version === version ? ahead.parts : [];
      coming.delete(place);
      // Another window stores this text. A second copy would soon differ, and the user would be shown both.
      if (text && text.modifiedAt === shown.get(place)) return;
      shown.delete(place);
      if (!text) {
        await inOrder(place, () => rm(place, { force: true }));
        return dropTakenOver(place, null);
      }
      // The host may have restarted since the first pieces came. After this error, the window sends the whole text
      // again.
      if (parts.length !== pieces) throw new Error("A piece of the text is missing.");
      await inOrder(place, () => write(place, [...parts, Buffer.from(text.content)], text));
      await dropTakenOver(place, text);
    },
  };
}

function parse(bytes: Buffer): UnsavedText {
  const start = bytes.indexOf("\n") + 1;
  const { modifiedAt, length, olderLength } = JSON.parse(bytes.toString("utf8", 0, start)) as Head;
  const olderStart = start + length;
  const end = olderStart + (olderLength ?? 0);
  const text = { content: bytes.toString("utf8", start, olderStart), modifiedAt };
  addFormerChanges(text, bytes.toString("utf8", end));
  return { ...text, older: !olderLength ? undefined : bytes.toString("utf8", olderStart, end) };
}

/** Applies changes that earlier versions of Vantre stored after the text. A crash may have cut off the last line. */
function addFormerChanges(text: UnsavedText, lines: string): void {
  for (const line of lines.split("\n").slice(0, -1)) {
    const { changes, modifiedAt } = JSON.parse(line);
    for (const { at, removed, added } of changes)
      text.content = text.content.slice(0, at) + added + text.content.slice(at + removed);
    text.modifiedAt = modifiedAt;
  }
}

const hash = (text: string) => createHash("sha256").update(text).digest("hex").slice(0, 32);

function missingAsNull(error: NodeJS.ErrnoException): null {
  if (error.code === "ENOENT") return null;
  throw error;
}
