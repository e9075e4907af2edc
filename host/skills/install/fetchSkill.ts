import { copyFile, mkdir, readdir, realpath, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { hostText, type SkillSource } from "../../../contract";
import { isInside } from "../../agent/paths/chatPaths";
import { hostFetch } from "../../network/hostFetch";
import { SkillError } from "../skillError";
import { LARGEST_SKILL_FILE, SKILL_FILE } from "../skillFile";
import { cloneRepository } from "./repository";
import { remoteOf } from "./skillSource";

const LARGEST_SKILL = 50 * 1024 * 1024;
const DOWNLOAD_MS = 30_000;

async function download(url: string, to: string): Promise<void> {
  const answer = await hostFetch(url, { signal: AbortSignal.timeout(DOWNLOAD_MS) }).catch((error: Error) => {
    throw new SkillError(error.name === "TimeoutError" ? "CLONE_TIMEOUT" : "NETWORK_ERROR", error.message);
  });
  if (!answer.ok || !answer.body)
    throw new SkillError(
      answer.status === 404 ? "MISSING_SKILL_MD" : "UNKNOWN",
      hostText("serverAnswered", { status: answer.status }),
    );
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of answer.body as unknown as AsyncIterable<Uint8Array>) {
    size += piece.length;
    if (size > LARGEST_SKILL_FILE) throw new SkillError("UNKNOWN", hostText("skillFileTooLarge"));
    pieces.push(piece);
  }
  await writeFile(to, pieces);
}

/** Downloads a skill's files into `workDir`, which must be empty. A local skill stays where it is. */
export async function fetchSkill(
  source: SkillSource,
  workDir: string,
): Promise<{ folder: string; commit?: string }> {
  if (source.kind === "local") return { folder: source.path };
  if (source.kind === "url" && new URL(source.url).pathname.endsWith(`/${SKILL_FILE}`)) {
    await download(source.url, join(workDir, SKILL_FILE));
    return { folder: workDir };
  }
  const { ref, subPath } = source.kind === "github" ? source : { ref: undefined, subPath: undefined };
  const repository = await cloneRepository(
    source.kind === "url" ? source.url : remoteOf(source.ownerRepo),
    ref,
    workDir,
  );
  const inner = source.kind === "registry" ? await repository.folderOf(source.slug) : subPath;
  return { folder: await repository.checkOut(inner), commit: repository.commit };
}

/** Skills lie near the top of a collection. So only this many levels of folders are searched for them. */
const DEEPEST_SKILL = 4;

export async function skillFoldersIn(collection: string): Promise<string[]> {
  const found: string[] = [];
  const look = async (inner: string, depth: number): Promise<void> => {
    const entries = await readdir(join(collection, inner), { withFileTypes: true }).catch(() => []);
    if (inner && entries.some(({ name }) => name === SKILL_FILE)) return void found.push(inner);
    if (depth === DEEPEST_SKILL) return;
    for (const entry of entries)
      if (entry.isDirectory() && entry.name !== ".git" && entry.name !== "node_modules")
        await look(inner ? `${inner}/${entry.name}` : entry.name, depth + 1);
  };
  await look("", 0);
  return found;
}

/** Copies a skill's files. Links that lead out of the skill are left out. */
export async function copySkill(from: string, to: string): Promise<void> {
  const [root, target] = await Promise.all([realpath(from), realpath(to)]);
  let size = 0;
  async function copyFolder(inner: string): Promise<void> {
    for (const entry of await readdir(join(root, inner), { withFileTypes: true })) {
      const path = join(inner, entry.name);
      const place = await realpath(join(root, path)).catch(() => null);
      // If the skill is a whole project, the target can lie in the project's folder `.vantre`. This folder is then left
      // out completely. Otherwise the target would be copied into itself.
      if (entry.name === ".git" || !place || !isInside(place, root) || isInside(target, place)) continue;
      if (entry.isDirectory()) {
        await mkdir(join(target, path));
        await copyFolder(path);
        continue;
      }
      const found = await stat(place);
      if (!found.isFile()) continue;
      size += found.size;
      if (size > LARGEST_SKILL) throw new SkillError("UNKNOWN", hostText("skillTooLarge"));
      await copyFile(place, join(target, path));
    }
  }
  await copyFolder("");
}
