import { readdir } from "node:fs/promises";
import type { Threads } from "../threads/threads";
import type { FoundSkill } from "./readSkills";
import type { SkillFolder } from "./skillFolders";

/** What lies one level deep in these folders. Links count: other installers link one skill into several. */
export async function scanSkills(folders: SkillFolder[], threads: Threads): Promise<FoundSkill[]> {
  const entries = await Promise.all(
    folders.map(async (folder) => {
      const names = await readdir(folder.path).catch(() => []);
      return names
        .filter((name) => !name.startsWith("."))
        .sort()
        .map((name) => ({ ...folder, name }));
    }),
  );
  return entries.some(({ length }) => length) ? threads.run("readSkills", entries.flat()) : [];
}
