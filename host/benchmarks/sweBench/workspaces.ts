/*
 * Keeps the folders of the benchmark's tasks under one base folder, whose place is stored in
 * `workspaces.json`. A subfolder counts as a workspace only if it holds the mark file that `make`
 * writes, so listing, measuring and moving pass over other folders. `change` first moves the
 * workspaces, then stores the new place, and only then switches `baseDir`, which the other methods
 * read anew on each call.
 */
import { existsSync } from "node:fs";
import { cp, lstat, mkdir, readdir, rm, writeFile } from "node:fs/promises";
import { dirname, isAbsolute, join } from "node:path";
import { followLinks, isInside } from "../../disk/followLinks";
import { readRecordFile } from "../../storage/readRecordFile";
import { rename } from "../../storage/rename";
import { replaceFile } from "../../storage/replaceFile";
import { OWN_FOLDER_MARK } from "../../storage/usersProjects";

/**
 * Adds up the files directly in the folder, then enters its subfolders one after another. Symbolic
 * links are neither counted nor followed. What can't be read, such as a file deleted meanwhile,
 * counts as 0.
 */
async function sizeOf(folder: string): Promise<number> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const files = entries.filter((entry) => entry.isFile());
  const found = await Promise.all(files.map(({ name }) => lstat(join(folder, name)).catch(() => null)));
  let size = found.reduce((sum, file) => sum + (file?.size ?? 0), 0);
  for (const entry of entries) if (entry.isDirectory()) size += await sizeOf(join(folder, entry.name));
  return size;
}

async function move(from: string, to: string): Promise<void> {
  try {
    await rename(from, to);
  } catch (error) {
    // EXDEV means that the two places are on different file systems, where a rename can't work.
    // The folder is then copied, and the source is deleted only after the copy is complete.
    if ((error as NodeJS.ErrnoException).code !== "EXDEV") throw error;
    // Without `verbatimSymlinks`, relative links would be rewritten to point into the old folder,
    // which is deleted below.
    await cp(from, to, { recursive: true, verbatimSymlinks: true }).catch(async (failure) => {
      await rm(to, { recursive: true, force: true });
      throw failure;
    });
    await rm(from, { recursive: true });
  }
}

/** Makes a folder for each task that a model works on. It holds the checkout, the patch and the test results. */
export async function openWorkspaces(root: string, reportDamage: (what: string) => void) {
  const file = join(root, "workspaces.json");
  const stored = (await readRecordFile(file, reportDamage)).baseDir;
  let baseDir = typeof stored === "string" ? stored : join(root, "workspaces");
  const names = async () =>
    (await readdir(baseDir).catch(() => [])).filter((name) =>
      existsSync(join(baseDir, name, OWN_FOLDER_MARK)),
    );

  return {
    baseDir: () => baseDir,
    async make(name: string): Promise<string> {
      const folder = join(baseDir, name);
      await mkdir(folder, { recursive: true });
      await writeFile(join(folder, OWN_FOLDER_MARK), "");
      return folder;
    },
    patches: async () => (await names()).map((name) => join(baseDir, name, "patch.diff")).filter(existsSync),
    async stats() {
      const all = await names();
      let totalSizeBytes = 0;
      for (const name of all) totalSizeBytes += await sizeOf(join(baseDir, name));
      return { workspaceCount: all.length, totalSizeBytes };
    },
    async change(folder: string, moveAlong: boolean): Promise<void> {
      const all = await names();
      if (!isAbsolute(folder) || all.some((name) => isInside(folder, join(baseDir, name))))
        throw new Error("Choose a folder outside the workspaces.");
      // Links are followed so that another spelling of the current folder moves nothing. Otherwise
      // the next check would find the workspaces already there and refuse.
      const moving = moveAlong && (await followLinks(folder)) !== (await followLinks(baseDir)) ? all : [];
      const taken = moving.find((name) => existsSync(join(folder, name)));
      if (taken) throw new Error(`That folder already holds ${taken}.`);
      await Promise.all([folder, dirname(file)].map((one) => mkdir(one, { recursive: true })));
      const moved: string[] = [];
      try {
        for (const name of moving) {
          await move(join(baseDir, name), join(folder, name));
          moved.push(name);
        }
        // This comes last, so a failed move leaves the stored place as it was.
        await replaceFile(file, JSON.stringify({ baseDir: folder }));
      } catch (error) {
        // The files are moved back, since the old folder stays in use.
        for (const name of moved) await move(join(folder, name), join(baseDir, name));
        throw error;
      }
      baseDir = folder;
    },
  };
}
