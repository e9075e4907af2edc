import { join, sep } from "node:path";
import type { SkillLockEntry, SkillSourceSwitches } from "../../contract";
import { createSaver } from "../storage/createSaver";
import type { KnownProjects } from "../storage/knownProjects";
import { readRecordFile } from "../storage/readRecordFile";

/** What the program knows of skills beyond their files, by each skill's folder. None of it lies in a project. */
export interface SkillRecords {
  sourceEnabled: SkillSourceSwitches;
  switchedOff: string[];
  locks: Record<string, SkillLockEntry | undefined>;
  save(): Promise<void>;
}

export async function openSkillRecords(
  dataDir: string,
  known: Pick<KnownProjects, "onLeft">,
  reportDamage: (what: string) => void,
): Promise<SkillRecords> {
  const path = join(dataDir, "skills.json");
  const records: SkillRecords = {
    sourceEnabled: {},
    switchedOff: [],
    locks: {},
    ...(await readRecordFile(path, reportDamage, {
      sourceEnabled: {},
      switchedOff: ["string"],
      locks: { "*": { source: {} } },
    })),
    save: createSaver(path, () => JSON.stringify(records, null, 2)),
  };
  known.onLeft(({ folder }, left) => {
    if (folder === left) return;
    const inPlace = (path: string) => (path.startsWith(left + sep) ? folder + path.slice(left.length) : path);
    records.switchedOff = records.switchedOff.map(inPlace);
    records.locks = Object.fromEntries(
      Object.entries(records.locks).map(([path, lock]) => [inPlace(path), lock]),
    );
    records.save().catch((error) => reportDamage(error.message));
  });
  return records;
}
