import { randomUUID } from "node:crypto";
import { mkdir, mkdtemp, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { SkillInstallAnswer, SkillInstallScope, SkillLockEntry, SkillSource } from "../../../contract";
import { rename } from "../../storage/rename";
import { SkillError } from "../skillError";
import { readSkillFile, SKILL_FILE } from "../skillFile";
import type { SkillRecords } from "../skillRecords";
import { copySkill, fetchSkill, skillFoldersIn } from "./fetchSkill";
import { checkSource, sourceIdentity } from "./skillSource";
import { exists, type SkillTrash } from "./skillTrash";

export interface Install {
  source: SkillSource;
  scope: SkillInstallScope;
  /** the folder in which the skill gets a folder of its own */
  into: string;
  /** replaces an installed skill of the same name, even if it's from another source or the user has edited it */
  force?: boolean;
}

/**
 * Disks round the time at which a file was changed. So a file may seem slightly newer than the installation that wrote
 * it.
 */
const CLOCK_SLACK_MS = 1000;

/** Whether the user has changed a skill's instructions since it was installed. */
const isEdited = (folder: string, { installedAt = "" }: SkillLockEntry): Promise<boolean> =>
  stat(join(folder, SKILL_FILE)).then(
    ({ mtimeMs }) => mtimeMs > Date.parse(installedAt) + CLOCK_SLACK_MS,
    () => false,
  );

/**
 * Installs a skill or updates it. The new files are first gathered in a temporary folder, which then takes the place of
 * the old version. So the old version stays if something fails.
 */
export async function installSkill(
  { source, scope, into, force }: Install,
  records: SkillRecords,
  trash: SkillTrash,
): Promise<SkillInstallAnswer> {
  checkSource(source);
  const workDir = await mkdtemp(join(tmpdir(), "vantre-skill-"));
  const staged = join(into, `.installing-${randomUUID()}`);
  const requireSkillFile = async (folder: string) => {
    if (await exists(join(folder, SKILL_FILE))) return;
    const folders = source.kind === "local" ? await skillFoldersIn(folder) : undefined;
    throw new SkillError("MISSING_SKILL_MD", "No SKILL.md was found there.", folders);
  };
  try {
    const { folder, commit } = await fetchSkill(source, workDir);
    await requireSkillFile(folder);
    await mkdir(staged, { recursive: true });
    await copySkill(folder, staged);
    await requireSkillFile(staged);
    const { name, version } = (await readSkillFile(join(staged, SKILL_FILE))).head;

    const target = join(into, name);
    const isTaken = await exists(target);
    const lock = records.lockOf(target);
    const isUpdate =
      lock && sourceIdentity(lock.source) === sourceIdentity(source) && !(await isEdited(target, lock));
    if (isTaken && !force && !isUpdate) {
      const existing = await readSkillFile(join(target, SKILL_FILE)).catch(() => undefined);
      const existingSource = lock?.source ?? { kind: "local", path: target };
      return {
        needsConfirmation: true,
        collision: { name, existingSource, existingVersion: existing?.head.version, existingScope: scope },
      };
    }
    const replaced = isTaken && (await trash.put(target));
    await rename(staged, target).catch(async (error) => {
      if (replaced) await trash.restore(replaced);
      throw error;
    });
    // An earlier skill with this name may have been switched off. The new one is switched on.
    if (!isTaken) records.switch(target, true);
    records.setLock(target, {
      source,
      scope,
      version,
      installedRef: commit,
      installedAt: new Date().toISOString(),
    });
    await records.save();
    return { ok: true, name, version };
  } finally {
    await Promise.allSettled([workDir, staged].map((path) => rm(path, { recursive: true, force: true })));
  }
}
