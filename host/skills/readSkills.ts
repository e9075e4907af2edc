/*
 * Turns candidate folders into one flat list that mixes skills with the problems found in them.
 * Each entry is handled on its own, so a broken skill becomes an error item and the rest are still
 * read. Items keep the order of `entries`.
 */
import { readFileSync, realpathSync, statSync } from "node:fs";
import { join } from "node:path";
import { type FailedSkill, hostText, type Skill } from "../../contract";
import { isInside } from "../disk/followLinks";
import { checkSkillFile, parseSkillFile, SKILL_FILE, USUAL_DESCRIPTION } from "./skillFile";
import type { SkillFolder } from "./skillFolders";

export type FoundSkill = Omit<Skill, "enabled" | "shadowedBy"> | (FailedSkill & Pick<Skill, "source">);

/**
 * Reads the skills in these folders. This runs in a separate thread, so that the host can go on with other work. Here,
 * files can be read synchronously, which is faster.
 */
export async function readSkills(entries: (SkillFolder & { name: string })[]): Promise<FoundSkill[]> {
  const found: FoundSkill[] = [];
  for (const { path, name, scope, source, project } of entries) {
    const baseDir = join(path, name);
    const filePath = join(baseDir, SKILL_FILE);
    try {
      checkSkillFile(statSync(filePath));
      // Both paths are resolved, since either the folder or just its SKILL.md can be a link that
      // leaves the project.
      if (
        project &&
        [baseDir, filePath].some((one) => !isInside(realpathSync.native(one), realpathSync.native(project)))
      )
        throw new Error(hostText("skillLeadsOut"));
      const { head } = await parseSkillFile(readFileSync(filePath, "utf8"));
      if (head.name !== name)
        throw new Error(hostText("skillFolderDiffers", { name: head.name, folder: name }));
      found.push({ ...head, scope, source, baseDir, filePath });
      // A long description is no reason to drop the skill: it stays listed, and the warning is a
      // second item.
      if (head.description.length > USUAL_DESCRIPTION) {
        const message = hostText("skillFieldTooLong", { field: "description", most: USUAL_DESCRIPTION });
        found.push({ filePath, scope, source, level: "warning", message });
      }
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      // A folder without a SKILL.md, or a plain file in the folder's place, is simply no skill.
      if (code !== "ENOENT" && code !== "ENOTDIR")
        found.push({ filePath, scope, source, level: "error", message });
    }
  }
  return found;
}
