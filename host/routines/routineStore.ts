import { mkdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import {
  ROUTINE_FAILURE_MESSAGES,
  type RoutineRun,
  type RoutineWithTriggers,
  readRunConfigSnapshot,
} from "../../contract";
import { createSaver } from "../storage/createSaver";
import type { KnownProjects } from "../storage/knownProjects";
import { readRecordFile } from "../storage/readRecordFile";
import type { Fields } from "../storage/shapes";
import type { Worktree } from "./place/worktrees";

/** A routine is a task that an agent does at set times, for example every morning. */
export interface StoredRoutine extends RoutineWithTriggers {
  /**
   * How many runs have failed in a row while the routine was switched on. After too many, it's paused until a run
   * succeeds. When a provider is down, several failures within a short time count as one.
   */
  failedTries: number;
  failedAt?: number;
  /** missing when the routine works in whatever project the user has open */
  projectId?: string;
}

/** The stored routines and their runs. Callers change a record in place and then save it. */
export interface RoutineStore {
  /** oldest first */
  all(): StoredRoutine[];
  get(routineId: string): StoredRoutine | undefined;
  add(stored: StoredRoutine): Promise<void>;
  /** also removes the routine's runs */
  remove(routineId: string): Promise<void>;
  /** the git worktrees in which runs have worked; they stay when their routine is removed */
  worktrees: Set<Worktree>;
  save(): Promise<void>;
  /** when the routines were last saved before this start; if that's in the future, the clock was set back since */
  savedAt: number;
  /** newest first */
  runsOf(routineId: string): readonly RoutineRun[];
  /** Returns the same run. If its project's folder was renamed since, the path in the run's settings is corrected. */
  inPlace(run: RoutineRun): RoutineRun;
  /** adds the run if it's new; a run whose routine is gone isn't saved */
  saveRun(run: RoutineRun): Promise<void>;
}

const KEPT_RUNS = 200;

const STORED: Fields = {
  routines: [
    {
      routine: {
        id: "string",
        name: "string",
        instructions: "string",
        "description?": "string",
        "target_project?": "string",
      },
      "projectId?": "string",
      triggers: [{ kind: "string", "cron?": "string", "tz?": "string", "next_due_at?": "number" }],
    },
  ],
  worktrees: [
    {
      routineId: "string",
      projectId: "string",
      path: "string",
      branch: "string",
      "workFolder?": "string",
      usedAt: "number",
      "triedAt?": "number",
      "isBegun?": "boolean",
    },
  ],
};
const STORED_RUNS: Fields = {
  runs: [{ id: "string", label: "string", status: "string", started_at: "number", "note?": "string" }],
};

export async function openRoutineStore(
  folder: string,
  known: Pick<KnownProjects, "get">,
  reportDamage: (what: string) => void,
  /** called with runs that have been removed from the list, so that their chats can be deleted */
  forgetChats: (runs: readonly RoutineRun[]) => void,
): Promise<RoutineStore> {
  await mkdir(join(folder, "runs"), { recursive: true });
  const path = join(folder, "routines.json");
  const savedAt = (await stat(path).catch(() => null))?.mtimeMs ?? 0;
  const file = (await readRecordFile(path, reportDamage, STORED)) as {
    routines?: StoredRoutine[];
    worktrees?: Worktree[];
  };
  const routines = new Map((file.routines ?? []).map((stored) => [stored.routine.id, stored]));
  const worktrees = new Set(file.worktrees);
  const save = createSaver(path, () =>
    JSON.stringify({ routines: [...routines.values()], worktrees: [...worktrees] }),
  );

  const histories = new Map<string, { runs: RoutineRun[]; save(): Promise<void> }>();
  const runsPath = (routineId: string) => join(folder, "runs", `${routineId}.json`);
  function keepHistory(routineId: string, runs: RoutineRun[]) {
    const history = { runs, save: createSaver(runsPath(routineId), () => JSON.stringify({ runs })) };
    histories.set(routineId, history);
    return history;
  }

  await Promise.all(
    [...routines].map(async ([id, { routine }]) => {
      const { runs = [] } = (await readRecordFile(runsPath(id), reportDamage, STORED_RUNS)) as {
        runs?: RoutineRun[];
      };
      const history = keepHistory(id, runs);
      const brokenOff = runs.filter(({ status }) => status === "running");
      const note = ROUTINE_FAILURE_MESSAGES.interruptedRestart;
      for (const run of brokenOff) Object.assign(run, { status: "failed", note, finished_at: Date.now() });
      if (brokenOff.length === 0) return;
      routine.consecutive_failures += brokenOff.length;
      await Promise.all([history.save(), save()]);
    }),
  );

  /** Corrects the path of the routine's project, since the user may have renamed the folder. */
  function withFolder(stored: StoredRoutine): StoredRoutine {
    if (stored.projectId) stored.routine.target_project = known.get(stored.projectId).folder;
    return stored;
  }
  function inPlace(run: RoutineRun): RoutineRun {
    const place = readRunConfigSnapshot(run);
    const folder = place.projectId && known.get(place.projectId).folder;
    if (folder && folder !== place.target_project)
      run.config_snapshot_json = JSON.stringify({ ...place, target_project: folder });
    return run;
  }

  return {
    all: () => [...routines.values()].map(withFolder),
    get(routineId) {
      const stored = routines.get(routineId);
      return stored && withFolder(stored);
    },
    add: async (stored) => {
      routines.set(stored.routine.id, stored);
      keepHistory(stored.routine.id, []);
      try {
        await save();
      } catch (error) {
        // The user is told that the routine wasn't saved, so it must not run.
        routines.delete(stored.routine.id);
        histories.delete(stored.routine.id);
        throw error;
      }
    },
    remove: async (routineId) => {
      const history = histories.get(routineId);
      if (!history) return;
      routines.delete(routineId);
      histories.delete(routineId);
      // A write to the file with the runs may still be under way, and would create the file again. So this waits for
      // the write before it deletes the file.
      await Promise.all([save(), history.save()]);
      await rm(runsPath(routineId), { force: true });
      forgetChats(history.runs);
    },
    worktrees,
    save,
    savedAt,
    runsOf: (routineId) => histories.get(routineId)?.runs ?? [],
    inPlace,
    saveRun: async (run) => {
      const history = histories.get(run.routine_id ?? "");
      if (!history) return;
      if (!history.runs.includes(run)) history.runs.unshift(run);
      const left = history.runs.splice(KEPT_RUNS);
      await history.save();
      forgetChats(left);
    },
  };
}
