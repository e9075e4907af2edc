import { readdir } from "node:fs/promises";
import { staysInside } from "../disk/followLinks";
import type { Threads } from "../threads/threads";
import type { FoundSkill } from "./readSkills";
import type { SkillFolder } from "./skillFolders";
import { skillTasks } from "./threadTasks";

/**
 * Lists what is in these folders. Links are listed too, since some programs put links to one skill into several
 * folders.
 */
async function entriesOf(folders: SkillFolder[]) {
  const entries = await Promise.all(
    folders.map(async (folder) => {
      if (folder.project && !(await staysInside(folder.path, folder.project))) return [];
      const names = await readdir(folder.path).catch(() => []);
      return names
        .filter((name) => !name.startsWith("."))
        .sort()
        .map((name) => ({ ...folder, name }));
    }),
  );
  return entries.flat();
}

/**
 * Reads the skills in some folders. `watched` resolves when the folders are being watched for changes. The skills are
 * only read after that, so that no change is missed.
 */
export async function scanSkills(
  folders: SkillFolder[],
  threads: Pick<Threads, "run">,
  watched: Promise<void>,
): Promise<FoundSkill[]> {
  // A thread reads the skills, and starting it takes a moment. So it's started now, with an empty list, while we wait
  // for `watched`.
  const started = entriesOf(folders).then(({ length }) =>
    length > 0 ? threads.run(skillTasks.readSkills, []) : [],
  );
  await Promise.all([watched, started]);
  const entries = await entriesOf(folders);
  return entries.length > 0 ? threads.run(skillTasks.readSkills, entries) : [];
}
