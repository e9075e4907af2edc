/*
 * Holds removed and replaced skills in `skills-trash`, each under a random id, with the skill's
 * files and a `was.json` that remembers its old folder and lock entry. `put` hands out the id,
 * which `restore` and `purge` take back. Both `put` and `restore` move the files before they touch
 * the lock in the shared `records`, so a failed move leaves the lock as it was.
 */
import { randomUUID } from "node:crypto";
import { cp, lstat, mkdir, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { hostText, type SkillLockEntry } from "../../../contract";
import { rename } from "../../storage/rename";
import { SkillError } from "../skillError";
import type { SkillRecords } from "../skillRecords";

const KEPT_MS = 30 * 24 * 3600_000;

export const exists = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    () => false,
  );

/** Moves a skill's folder, even to another disk. If the folder is a symbolic link, only the link is moved. */
async function move(from: string, to: string): Promise<void> {
  try {
    await rename(from, to);
  } catch (error) {
    // EXDEV means that the two paths are on different disks, where a rename can't work. The
    // original is deleted only after the whole copy has succeeded.
    if ((error as NodeJS.ErrnoException).code !== "EXDEV") throw error;
    await cp(from, to, { recursive: true, verbatimSymlinks: true });
    await rm(from, { recursive: true });
  }
}

export type SkillTrash = ReturnType<typeof createSkillTrash>;

/** Keeps removed and replaced skills for a while, so that they can be restored. */
export function createSkillTrash(dataDir: string, records: SkillRecords) {
  const trash = join(dataDir, "skills-trash");
  const ids = (): Promise<string[]> => readdir(trash).catch(() => []);
  const drop = (id: string) => rm(join(trash, id), { recursive: true, force: true });

  async function dropOld(): Promise<void> {
    for (const id of await ids())
      if (Date.now() - (await stat(join(trash, id))).mtimeMs > KEPT_MS) await drop(id);
  }

  return {
    async put(baseDir: string): Promise<string> {
      const id = randomUUID();
      await mkdir(join(trash, id), { recursive: true });
      // Written before the move and before the lock is cleared, since `restore` needs both the old
      // path and the old lock.
      await writeFile(
        join(trash, id, "was.json"),
        JSON.stringify({ baseDir, lock: records.lockOf(baseDir) }),
      );
      await move(baseDir, join(trash, id, "skill"));
      records.setLock(baseDir, undefined);
      await records.save();
      // Not awaited, and its errors are dropped: a failed cleanup mustn't make the removal itself
      // fail.
      dropOld().catch(() => {});
      return id;
    },
    /** returns the skill's name */
    async restore(id: string): Promise<string> {
      if (!(await ids()).includes(id)) throw new SkillError("NOT_INSTALLED", hostText("skillNotInTrash"));
      const was: { baseDir: string; lock?: SkillLockEntry } = JSON.parse(
        await readFile(join(trash, id, "was.json"), "utf8"),
      );
      if (await exists(was.baseDir))
        throw new SkillError("UNKNOWN", hostText("skillPlaceTaken", { folder: was.baseDir }));
      await mkdir(dirname(was.baseDir), { recursive: true });
      await move(join(trash, id, "skill"), was.baseDir);
      records.setLock(was.baseDir, was.lock);
      await Promise.all([records.save(), drop(id)]);
      return basename(was.baseDir);
    },
    async purge(id: string): Promise<void> {
      // Only an id that is listed in the trash gets deleted, so other text can't become a path
      // elsewhere.
      if ((await ids()).includes(id)) await drop(id);
    },
  };
}
