import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { inPlainSight, type ModelPreset, type WorkspaceSetup } from "../../../contract";
import { askOnce } from "../conversation/askOnce";
import type { VoiceServices } from "../services";
import type { Unopened } from "./unopened";

/** How long the model may take to suggest the folder's name and say whether the work is programming. */
const NAMING_MS = 30_000;

const wordsOf = (text: string) =>
  text
    .normalize("NFKD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .match(/[a-z\d]+/g) ?? [];

async function makeNewFolder(name: string, unopened: Unopened): Promise<string> {
  const parent = join(homedir(), "Vantre Projects");
  await mkdir(parent, { recursive: true });
  for (let number = 1; ; number++) {
    const path = join(parent, number === 1 ? name : `${name}-${number}`);
    if (existsSync(path)) continue;
    await unopened.add(path);
    try {
      await mkdir(path);
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}

/**
 * Makes a new folder for the project that the user described. Nothing is written into the folder yet: if the user never
 * opens it, it is removed later, and only an empty folder can be removed safely.
 */
export async function setupWorkspace(
  { callModel }: Pick<VoiceServices, "callModel">,
  preset: ModelPreset | null,
  description: string,
  unopened: Unopened,
): Promise<WorkspaceSetup> {
  await unopened.isTidy;
  const question = `Suggest a folder name of one to four words for this project. Answer with the name alone, and below it with one word: "code" if the work is programming, else "documents".\n\n${description}`;
  const answer = preset
    ? await askOnce(callModel, preset, question, AbortSignal.timeout(NAMING_MS)).catch(() => "")
    : "";
  const [firstLine, kind = ""] = answer.trim().split(/\s*\n\s*/);
  const suggested = wordsOf(firstLine);
  const words = suggested.length > 0 && suggested.length <= 5 ? suggested : wordsOf(description).slice(0, 5);
  const name = words.join("-").slice(0, 48) || "project";
  try {
    const setupChat = {
      chatId: randomUUID(),
      firstPrompt: inPlainSight(description).replace(/\s+/g, " ").trim(),
    };
    const decision = {
      projectPath: await makeNewFolder(name, unopened),
      workspaceMode: /documents/i.test(kind) ? ("studio" as const) : ("code" as const),
    };
    return { ok: true, decision, setupChat };
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  }
}
