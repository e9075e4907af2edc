import { createHash } from "node:crypto";
import { constants } from "node:fs";
import { access, appendFile, mkdir, readdir, readFile, rename, rm } from "node:fs/promises";
import { dirname, join, relative } from "node:path";
import type { TextChange, UnsavedText } from "../../../contract";
import { moveAside } from "../../storage/readRecordFile";
import { replaceFile } from "../../storage/replaceFile";
import { createQueues } from "../disk/inOrder";
import { applyChanges } from "./applyChanges";

/** With more changes, putting the text together would take long. */
const MOST_CHANGES = 5000;
const OWN_EYES = { mode: 0o600 };

interface Head {
  modifiedAt: number;
  /** in bytes */
  length: number;
  olderLength?: number;
}

/**
 * What the user has typed into files and not saved, in a folder for each project. A text's file holds a line
 * about it, the text itself, and a line for each change since: so a letter costs the same in a file of any size.
 */
export function openUnsavedTexts(folder: string, reportDamage: (what: string) => void) {
  const inOrder = createQueues();
  /** the texts to which changes can be added, by their place */
  const open = new Map<string, { version: string; room: number }>();
  /** large texts on their way */
  const coming = new Map<string, { version: string; parts: Buffer[] }>();

  const folderOf = (project: string) => join(folder, hash(project));
  const placeOf = (project: string, path: string) => join(folderOf(project), hash(relative(project, path)));

  async function write(place: string, text: Buffer[], { older, modifiedAt }: UnsavedText): Promise<void> {
    const length = text.reduce((sum, part) => sum + part.length, 0);
    const olderBytes = older === undefined ? undefined : Buffer.from(older);
    const olderLength = olderBytes?.length;
    const head = `${JSON.stringify({ modifiedAt, length, olderLength } satisfies Head)}\n`;
    await mkdir(dirname(place), { recursive: true, mode: 0o700 });
    await replaceFile(place, [Buffer.from(head), ...text, olderBytes ?? Buffer.alloc(0)], OWN_EYES);
  }

  /** What isn't written whole can't be added to. */
  const guard = (place: string, version: string, writing: Promise<void>) =>
    writing.catch((error) => {
      if (open.get(place)?.version === version) open.delete(place);
      throw error;
    });

  return {
    async find(project: string, paths: string[]): Promise<string[]> {
      const there = await Promise.all(
        paths.map((path) =>
          access(placeOf(project, path)).then(
            () => true,
            () => false,
          ),
        ),
      );
      return paths.filter((_, index) => there[index]);
    },

    read(project: string, path: string): Promise<UnsavedText | null> {
      const place = placeOf(project, path);
      return inOrder(place, async () => {
        const bytes = await readFile(place).catch(missingAsNull);
        try {
          return bytes && parse(bytes);
        } catch (error) {
          await moveAside(place, error as Error, reportDamage);
          return null;
        }
      });
    },

    addPart(project: string, path: string, version: string, part: string): void {
      const place = placeOf(project, path);
      const known = coming.get(place);
      const text = known?.version === version ? known : { version, parts: [] };
      coming.set(place, text);
      text.parts.push(Buffer.from(part));
    },

    keep(project: string, path: string, text: UnsavedText | null, version = ""): Promise<void> {
      const place = placeOf(project, path);
      const parts = coming.get(place)?.version === version ? coming.get(place)?.parts : undefined;
      coming.delete(place);
      if (!text) {
        open.delete(place);
        return inOrder(place, () => rm(place, { force: true }));
      }
      open.set(place, { version, room: MOST_CHANGES });
      return guard(
        place,
        version,
        inOrder(place, () => write(place, [...(parts ?? []), Buffer.from(text.content)], text)),
      );
    },

    async change(
      project: string,
      path: string,
      version: string,
      changes: TextChange[],
      modifiedAt: number,
    ): Promise<boolean> {
      const place = placeOf(project, path);
      const text = open.get(place);
      if (!text || text.version !== version || text.room < changes.length) return false;
      text.room -= Math.max(1, changes.length);
      const line = `${JSON.stringify({ changes, modifiedAt })}\n`;
      // Without its text, a change is worth nothing: the file mustn't be made by it.
      const flag = constants.O_WRONLY | constants.O_APPEND;
      await guard(
        place,
        version,
        inOrder(place, () => appendFile(place, line, { flag })),
      );
      return true;
    },

    /** What the new place has already stays. */
    async move(from: string, to: string): Promise<void> {
      const [source, target] = [folderOf(from), folderOf(to)];
      const names = (await readdir(source).catch(missingAsNull)) ?? [];
      if (source === target || names.length === 0) return;
      await mkdir(target, { recursive: true, mode: 0o700 });
      const taken = new Set(await readdir(target));
      for (const name of names) if (!taken.has(name)) await rename(join(source, name), join(target, name));
    },
  };
}

function parse(bytes: Buffer): UnsavedText {
  const start = bytes.indexOf("\n") + 1;
  const { modifiedAt, length, olderLength } = JSON.parse(bytes.toString("utf8", 0, start)) as Head;
  const olderStart = start + length;
  const end = olderStart + (olderLength ?? 0);
  const steps = readSteps(bytes.toString("utf8", end));
  return {
    content: applyChanges(
      bytes.toString("utf8", start, olderStart),
      steps.flatMap(({ changes }) => changes),
    ),
    modifiedAt: steps.at(-1)?.modifiedAt ?? modifiedAt,
    older: olderLength === undefined ? undefined : bytes.toString("utf8", olderStart, end),
  };
}

interface Step {
  changes: TextChange[];
  modifiedAt: number;
}

/** Up to a line that a crash or a power cut has left unfinished. */
function readSteps(text: string): Step[] {
  const steps: Step[] = [];
  try {
    for (const line of text.split("\n").slice(0, -1)) steps.push(JSON.parse(line));
  } catch {
    // what follows counts on the line that is missing
  }
  return steps;
}

const hash = (text: string) => createHash("sha256").update(text).digest("hex").slice(0, 32);

function missingAsNull(error: NodeJS.ErrnoException): null {
  if (error.code === "ENOENT") return null;
  throw error;
}
