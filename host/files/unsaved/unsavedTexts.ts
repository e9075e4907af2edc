import { createHash } from "node:crypto";
import { mkdir, readdir, readFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { LeftText, UnsavedText } from "../../../contract";
import { createQueues } from "../../async/inOrder";
import { ignoreMissing } from "../../storage/ignoreMissing";
import type { Project } from "../../storage/knownProjects";
import { patiently } from "../../storage/patiently";
import { moveAside } from "../../storage/readRecordFile";
import { removeFile } from "../../storage/removeFile";
import { replaceFile } from "../../storage/replaceFile";

const PRIVATE = { mode: 0o600 };
/**
 * A stored text's name: a hash of the file's path, and the id of the Vantre window that has stored the text. Unfinished
 * and damaged files don't match.
 */
const ENTRY_NAME = /^([0-9a-f]+)@([^.]+)$/;

interface Head {
  modifiedAt: number;
  /** the length of the text in bytes */
  length: number;
  baseLength?: number;
  /** the length of a second text, which earlier versions stored behind the first */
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
 * Stores what the user has written in the editor but not saved yet, so that it isn't lost when a window is closed. Each
 * window has its own copy of a file's unsaved text. So two windows can't overwrite each other's text.
 *
 * Each copy is stored in a file of its own: first a line of JSON (`Head`), then the text.
 *
 * The parameter `file` is always a path within the project.
 */
export function openUnsavedTexts(folder: string, { isOpen, reportDamage }: Services) {
  const inOrder = createQueues();
  /** A window sends a large text in pieces. These are the pieces of texts that haven't arrived completely. */
  const coming = new Map<string, { version: string; parts: Buffer[] }>();

  /**
   * An open window also shows the text that a closed window has left. The closed window's copy is deleted once the
   * open window has stored its own copy. Until then, it's listed here, with others of the same text. The key is the
   * path of the open window's copy.
   */
  const takenOver = new Map<string, string[]>();
  /**
   * Remembers that a window shows an unsaved text which another open window has stored. `keep` then doesn't
   * store it a second time. The key is the path that the second copy would have, and the value is the time
   * when the text was written.
   */
  const shown = new Map<string, number>();

  const folderOf = ({ id }: Project) => join(folder, hash(id));
  const placeOf = (windowId: string, project: Project, file: string) =>
    join(folderOf(project), `${hash(file)}@${encodeURIComponent(windowId).replaceAll(".", "%2E")}`);

  async function readEntry(place: string): Promise<UnsavedText | null> {
    const bytes = await patiently(() => readFile(place)).catch(ignoreMissing);
    try {
      return bytes ? parse(bytes) : null;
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
      ((await readdir(parent).catch(ignoreMissing)) ?? []).map(async (name) => {
        const [, of, id] = name.match(ENTRY_NAME) ?? [];
        const place = join(parent, name);
        const text = of === wanted && (await inOrder(place, () => readEntry(place)));
        const isLeft = !isOpen(decodeURIComponent(id));
        return text ? [{ ...text, place, isOwn: place === own, isLeft }] : [];
      }),
    );
    return entries.flat().sort((a, b) => Number(b.isOwn) - Number(a.isOwn) || b.modifiedAt - a.modifiedAt);
  }

  async function dropTakenOver(place: string): Promise<void> {
    const others = takenOver.get(place) ?? [];
    takenOver.delete(place);
    for (const other of others) await removeFile(other);
  }

  async function write(
    place: string,
    text: Buffer[],
    { modifiedAt, baseLength }: UnsavedText,
  ): Promise<void> {
    const length = text.reduce((sum, part) => sum + part.length, 0);
    const head = `${JSON.stringify({ modifiedAt, length, baseLength } satisfies Head)}\n`;
    await mkdir(dirname(place), { recursive: true, mode: 0o700 });
    await replaceFile(place, [Buffer.from(head), ...text], PRIVATE);
  }

  /**
   * If a window can't reach the host, it leaves its text in the browser's storage. This stores such a text here, unless
   * there is a newer one.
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
      const names = (await readdir(folderOf(project)).catch(ignoreMissing)) ?? [];
      const known = new Set(names.map((name) => name.match(ENTRY_NAME)?.[1]));
      return files.filter((file) => known.has(hash(file)));
    },

    /**
     * Returns the unsaved text of a file. If this window has none, returns the newest one of another window. What
     * other closed windows have left stays until this text is saved or discarded, and the file is opened again.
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
      const same = [text, ...others.filter(({ content }) => content === text.content)];
      takenOver.set(
        placeOf(windowId, project, file),
        same.filter(({ isLeft, isOwn }) => isLeft && !isOwn).map(({ place }) => place),
      );
      if (!text.isOwn && !text.isLeft) shown.set(placeOf(windowId, project, file), text.modifiedAt);
      const { content, baseLength, modifiedAt } = text;
      return { content, baseLength, modifiedAt };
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
      // Another window already stores this text. If this window stored it too, the two copies would soon differ, and
      // the user would later have to choose between them.
      if (text && text.modifiedAt === shown.get(place)) return;
      shown.delete(place);
      if (!text) {
        await inOrder(place, () => removeFile(place));
        return dropTakenOver(place);
      }
      // Some pieces are missing if the host was started again after they had arrived. After this error, the window
      // sends the whole text again.
      if (parts.length !== pieces) throw new Error("A piece of the text is missing.");
      await inOrder(place, () => write(place, [...parts, Buffer.from(text.content)], text));
      await dropTakenOver(place);
    },
  };
}

function parse(bytes: Buffer): UnsavedText {
  const start = bytes.indexOf("\n") + 1;
  const head = JSON.parse(bytes.toString("utf8", 0, start)) as Head;
  const { modifiedAt, baseLength, olderLength = 0 } = head;
  const end = start + head.length;
  const text = { content: bytes.toString("utf8", start, end), baseLength, modifiedAt };
  addFormerChanges(text, bytes.toString("utf8", end + olderLength));
  return text;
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
