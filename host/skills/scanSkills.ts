import { readdir } from "node:fs/promises";
import { join } from "node:path";
import type { FailedSkill, Skill } from "../../contract";
import { readSkillFile, SKILL_FILE } from "./skillFile";
import type { SkillFolder } from "./skillFolders";

const AT_ONCE = 16;

export type FoundSkill = Omit<Skill, "enabled" | "shadowedBy"> | (FailedSkill & Pick<Skill, "source">);

async function readSkill({ path, scope, source }: SkillFolder, name: string): Promise<FoundSkill[]> {
  const baseDir = join(path, name);
  const filePath = join(baseDir, SKILL_FILE);
  try {
    const { head } = await readSkillFile(filePath);
    if (head.name !== name) throw new Error(`"name" is "${head.name}", but the folder is called "${name}".`);
    return [{ ...head, scope, source, baseDir, filePath }];
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    return code === "ENOENT" || code === "ENOTDIR"
      ? []
      : [{ filePath, scope, source, level: "error", message }];
  }
}

/** What lies one level deep in these folders. Links count: other installers link one skill into several. */
export async function scanSkills(folders: SkillFolder[]): Promise<FoundSkill[]> {
  const found: FoundSkill[] = [];
  for (const folder of folders) {
    const names = (await readdir(folder.path).catch(() => [])).filter((name) => !name.startsWith(".")).sort();
    for (let from = 0; from < names.length; from += AT_ONCE)
      found.push(
        ...(
          await Promise.all(names.slice(from, from + AT_ONCE).map((name) => readSkill(folder, name)))
        ).flat(),
      );
  }
  return found;
}
