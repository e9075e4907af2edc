import { constants } from "node:fs";
import { copyFile, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { ProjectInstructions } from "../../contract";
import { withOthersChanges } from "../../contract/withOthersChanges";
import { makeFolder } from "../chats/makeFolder";
import { staysInside } from "../disk/followLinks";
import { readText } from "../disk/readFile";
import { withFreeName } from "../disk/withFreeName";
import type { KeepLostText } from "../files/keepLostText";
import { replaceFile } from "../storage/replaceFile";
import type { Seal } from "../storage/seals";

export async function attachDocument(project: string, file: string): Promise<void> {
  if (dirname(file) === project) return;
  await withFreeName(project, basename(file), (path) => copyFile(file, path, constants.COPYFILE_EXCL));
}

export const addDocument = (project: string, name: string, content: Uint8Array): Promise<string> =>
  withFreeName(project, basename(name), (path) => writeFile(path, content, { flag: "wx" }));

async function readInside(project: string, name: string): Promise<string> {
  const file = join(project, ".vantre", name);
  if (!(await staysInside(file, project))) throw new Error(`${file} leads out of the project.`);
  return (await readText(file)) ?? "";
}

const INSTRUCTIONS = "instructions.md";
const SEAL = "instructions.seal";
const PATIENCE_MS = 5;

/**
 * Reads the user's instructions for the agents that work on this project. The file may have come with the folder, from
 * somebody else. The seal, a second file, proves that the user saved the text here.
 */
export async function readInstructions(project: string, seal: Seal): Promise<ProjectInstructions> {
  const text = await readInside(project, INSTRUCTIONS);
  const isSealed = async () => seal.fits(await readInside(project, SEAL), INSTRUCTIONS, text);
  return { text, isOwn: !text.trim() || (await isSealed().catch(() => false)) };
}

/** `before` is the text in which the user made their changes. What another window has saved since then stays. */
export async function writeInstructions(
  project: string,
  text: string,
  seal: Seal,
  keepLostText: KeepLostText,
  before?: string,
): Promise<void> {
  // Throws if the present text can't be read. The user then saw an empty field, and would replace a text without having
  // seen it.
  for (const name of [INSTRUCTIONS, SEAL]) await readInside(project, name);
  const present = await readInstructions(project, seal);
  // A text that isn't the user's own must not become theirs without their having seen it.
  const isOvertaken = before !== undefined && present.isOwn && present.text !== before;
  const whole = isOvertaken ? joinTexts(text, before, present.text) : text;
  const folder = join(project, ".vantre");
  await makeFolder(folder);
  await keepLostText(join(folder, INSTRUCTIONS), present.text, whole);
  await replaceFile(join(folder, INSTRUCTIONS), whole);
  await replaceFile(join(folder, SEAL), seal.make(INSTRUCTIONS, whole));
}

/** Where both have changed the same lines, both texts stay whole, one below the other. */
function joinTexts(text: string, before: string, present: string): string {
  // With a line break behind it, an empty text has a line too. If both have filled it, they have changed the same line.
  const [mine, common, theirs] = [text, before, present].map((part) => `${part}\n`);
  const merged = withOthersChanges(mine, common, theirs, false, { patienceMs: PATIENCE_MS })?.slice(0, -1);
  return merged ?? [present, text].filter((part) => part.trim()).join("\n\n");
}
