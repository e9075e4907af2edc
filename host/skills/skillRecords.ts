import { join } from "node:path";
import type { SkillLockEntry, SkillSourceSwitches } from "../../contract";
import { isInside } from "../disk/followLinks";
import { createSaver } from "../storage/createSaver";
import type { KnownProjects } from "../storage/knownProjects";
import { readRecordFile } from "../storage/readRecordFile";

/**
 * Records which skills are switched off, and where each installed skill came from (its "lock"). These records aren't
 * stored in the project's folder: a project can come from a stranger, who could have written them.
 */
export interface SkillRecords {
  sourceEnabled: SkillSourceSwitches;
  isOff(folder: string): boolean;
  switch(folder: string, isOn: boolean): void;
  lockOf(folder: string): SkillLockEntry | undefined;
  setLock(folder: string, lock: SkillLockEntry | undefined): void;
  allLocks(): SkillLockEntry[];
  save(): Promise<void>;
}

export async function openSkillRecords(
  dataDir: string,
  known: Pick<KnownProjects, "all">,
  reportDamage: (what: string) => void,
): Promise<SkillRecords> {
  const path = join(dataDir, "skills.json");
  const stored = await readRecordFile(path, reportDamage, {
    "sourceEnabled?": {},
    "switchedOff?": ["string"],
    "locks?": { "*": { source: {} } },
  });
  const switchedOff = new Set(stored.switchedOff as string[] | undefined);
  const locks = new Map(Object.entries((stored.locks ?? {}) as Record<string, SkillLockEntry>));

  /**
   * The key of a skill in `skills.json`: the path of its folder. If the skill lies in a project, the path begins with
   * the project's id, since the project's folder can be renamed.
   */
  function nameOf(skill: string): string {
    const around = known.all().filter(({ folder }) => isInside(skill, folder));
    // If one of these projects lies inside another, the inner one counts.
    const project = around.sort((a, b) => a.folder.length - b.folder.length).at(-1);
    return project ? project.id + skill.slice(project.folder.length) : skill;
  }

  const records: SkillRecords = {
    sourceEnabled: (stored.sourceEnabled ?? {}) as SkillSourceSwitches,
    isOff: (folder) => switchedOff.has(nameOf(folder)),
    switch: (folder, isOn) =>
      void (isOn ? switchedOff.delete(nameOf(folder)) : switchedOff.add(nameOf(folder))),
    lockOf: (folder) => locks.get(nameOf(folder)),
    setLock: (folder, lock) => void (lock ? locks.set(nameOf(folder), lock) : locks.delete(nameOf(folder))),
    allLocks: () => [...locks.values()],
    save: createSaver(path, () => {
      const { sourceEnabled } = records;
      const stored = { sourceEnabled, switchedOff: [...switchedOff], locks: Object.fromEntries(locks) };
      return JSON.stringify(stored, null, 2);
    }),
  };
  return records;
}
