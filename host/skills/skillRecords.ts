import { join } from "node:path";
import type { SkillLockEntry, SkillSourceSwitches } from "../../contract";
import { createSaver } from "../storage/createSaver";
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
  return records;
}
