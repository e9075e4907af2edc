import { readdir, readFile, stat, writeFile } from "node:fs/promises";
import { join, parse, sep } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { hostText } from "../../../contract";
import { createQueues } from "../../async/inOrder";
import { staysInside } from "../../disk/followLinks";
import { createSaver } from "../../storage/createSaver";
import { ignoreMissing } from "../../storage/ignoreMissing";
import type { KnownProjects, Project } from "../../storage/knownProjects";
import { readRecordFile } from "../../storage/readRecordFile";

/**
 * Agents make documents with scripts, and the user corrects them in other programs, such as Word. If a command then
 * overwrites such a document, the user's version is kept beside it.
 */
export interface MadeDocuments {
  /**
   * Call this before a command of an agent starts, and the returned function when the command has ended. If the user's
   * version of a document was kept, it returns a text that tells the model.
   */
  beginCommand(project: Project): Promise<() => Promise<string>>;
  /** Call this when an agent has written a file without a command. Otherwise the change would count as the user's. */
  noteWrite(filePath: string): Promise<void>;
}

/** The date and size of each document, by its path in `FOLDER`. */
type States = Record<string, string>;

const FOLDER = join(".vantre", "artifacts");
/** Matches scripts, the packages that they install, and what office programs put beside an open document. */
const NO_DOCUMENT = /^([.~]|node_modules$)/;

const stateOf = async (path: string): Promise<string> => {
  const { mtimeMs, size } = await stat(path);
  return `${mtimeMs} ${size}`;
};

async function addStates(folder: string, into: States, inner = ""): Promise<States> {
  for (const entry of await readdir(join(folder, inner), { withFileTypes: true }).catch(() => [])) {
    if (NO_DOCUMENT.test(entry.name)) continue;
    const name = join(inner, entry.name);
    if (entry.isDirectory()) await addStates(folder, into, name);
    if (!entry.isFile()) continue;
    const state = await stateOf(join(folder, name)).catch(ignoreMissing);
    if (state) into[name] = state;
  }
  return into;
}

async function readStates({ folder }: Project): Promise<States> {
  const documents = join(folder, FOLDER);
  return (await staysInside(documents, folder)) ? addStates(documents, {}) : {};
}

/** Names a version after the time at which the user saved it, for example "letter 2026-05-01 14.30.00.docx". */
function nameOfVersion(document: string, state: string): string {
  const { dir, name, ext } = parse(document);
  const saved = new Date(Number.parseFloat(state));
  const inOwnZone = new Date(saved.getTime() - saved.getTimezoneOffset() * 60_000).toISOString();
  return join(dir, `${name} ${inOwnZone.slice(0, 19).replace("T", " ").replaceAll(":", ".")}${ext}`);
}

export async function openMadeDocuments(
  dataDir: string,
  known: Pick<KnownProjects, "all">,
  tellUser: (text: string) => void,
): Promise<MadeDocuments> {
  const path = join(dataDir, "made-documents.json");
  /** The documents of each project as its agents have left them, by the project's id. */
  const left = (await readRecordFile(path, tellUser, { "*": { "*": "string" } })) as Record<string, States>;
  const save = createSaver(path, () => JSON.stringify(left));
  const inOrder = createQueues();

  function noteLeft(id: string, states: States): void {
    if (isDeepStrictEqual(left[id] ?? {}, states)) return;
    left[id] = states;
    save().catch((error: Error) => tellUser(error.message));
  }

  async function beginCommand(project: Project): Promise<() => Promise<string>> {
    const { id } = project;
    const before = await readStates(project);
    const corrected = new Map<string, Buffer>();
    for (const [name, state] of Object.entries(before)) {
      if (state === (left[id]?.[name] ?? state)) continue;
      // If this fails, another program has locked the document, so the command can't write it either.
      const content = await readFile(join(project.folder, FOLDER, name)).catch(() => null);
      if (content) corrected.set(name, content);
    }
    return async () => {
      const after = await readStates(project);
      const kept: string[] = [];
      for (const [name, state] of Object.entries(after)) {
        if (state === before[name]) {
          after[name] = left[id]?.[name] ?? state;
          continue;
        }
        const content = corrected.get(name);
        if (!content) continue;
        const version = nameOfVersion(name, before[name]);
        // The file can exist already, if another command has ended first.
        await writeFile(join(project.folder, FOLDER, version), content, { flag: "wx" }).catch((error) => {
          if (error.code !== "EEXIST") throw error;
        });
        tellUser(hostText("documentReplaced", { name, version }));
        kept.push(JSON.stringify(join(FOLDER, version).replaceAll(sep, "/")));
      }
      noteLeft(id, after);
      return kept.length
        ? `[This command has overwritten what the user had corrected. Their version is kept as ${kept.join(", ")}. Take over from there what the new one lacks.]`
        : "";
    };
  }

  return {
    beginCommand: (project) =>
      inOrder(project.id, async () => {
        const end = await beginCommand(project);
        return () => inOrder(project.id, end);
      }),
    noteWrite: async (filePath) => {
      const [folder, name] = filePath.split(join(sep, FOLDER, sep));
      const project = name && known.all().find((one) => one.folder === folder);
      if (project && !NO_DOCUMENT.test(name))
        await inOrder(project.id, async () =>
          noteLeft(project.id, { ...left[project.id], [name]: await stateOf(filePath) }),
        );
    },
  };
}
