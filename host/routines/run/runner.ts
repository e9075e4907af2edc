import { randomUUID } from "node:crypto";
import {
  hostText,
  ROUTINE_FAILURE_MESSAGES,
  type Routine,
  type RoutineRun,
  type RunNowResult,
  readRunConfigSnapshot,
  USER_ROUTINES_APP_ID,
} from "../../../contract";
import type { KnownProjects } from "../../storage/knownProjects";
import type { Windows } from "../../windows/windows";
import { preparePlace } from "../place/preparePlace";
import type { Worktrees } from "../place/worktrees";
import type { RoutineStore, StoredRoutine } from "../routineStore";
import { afterPause } from "../schedule/triggers";
import { ActiveRun } from "./activeRun";
import type { ChatWork } from "./chatWork";
import type { Notices } from "./notices";
import { type Outcome, RunFailure, stopped } from "./outcome";
import type { RunPages } from "./runPages";

const MOST_AT_ONCE = 3;
const MOST_FAILED_TRIES = 3;
/**
 * A routine is a task that an agent does at set times. Several failed runs pause it. If a run fails because the model
 * doesn't answer, it counts only if the last counted failure was at least this long ago. The time is shorter than an
 * hour, so that each run of an hourly routine counts.
 */
const OUTAGE_MS = 55 * 60_000;

export interface RoutineOwners {
  /** null if the folder isn't a studio project */
  studioState(project: string): "active" | "archived" | null;
  /** null if the app isn't installed */
  appState(appId: string): "enabled" | "disabled" | null;
}

export interface RunnerNeeds {
  store: RoutineStore;
  windows: Pick<Windows, "send" | "broadcast">;
  pages: Pick<RunPages, "open" | "canOpen">;
  worktrees: Worktrees;
  chatWork: ChatWork;
  notices: Notices;
  owners: RoutineOwners;
  known: Pick<KnownProjects, "open" | "at" | "get" | "look">;
  /** Returns the project in which a routine runs if its settings name no project. */
  currentProject(): Promise<string | null>;
  secrets(): string[];
  afterRun(): void;
  reportFailure(error: unknown): void;
}

export type Runner = ReturnType<typeof createRunner>;

/** Starts routines, and pauses those that fail again and again. */
export function createRunner(needs: RunnerNeeds) {
  const { store, windows, pages, notices, owners, reportFailure } = needs;
  /** The routines' current runs. The key is the routine's id. */
  const active = new Map<string, ActiveRun>();

  const isAppDisabled = ({ app_id }: Routine) =>
    app_id !== USER_ROUTINES_APP_ID && owners.appState(app_id) === "disabled";

  /** The folder of the routine's own project, which the user may have renamed since the routine was last read. */
  async function folderOf({ projectId, routine }: StoredRoutine): Promise<string | null> {
    if (!projectId) return routine.target_project;
    const project = needs.known.get(projectId);
    await needs.known.look(project);
    return project.folder;
  }

  /** Whether the project in `folder` is still the one that the routine was made for. */
  const isProjectThere = ({ projectId }: StoredRoutine, folder: string) =>
    !projectId || needs.known.at(folder).id === projectId;

  async function hasAnswer(record: RoutineRun): Promise<boolean> {
    const { target_project: folder } = readRunConfigSnapshot(record);
    const { chat_session_id: chatId } = record;
    if (!folder || !chatId) return false;
    return needs.chatWork.hasAnswer(needs.known.at(folder), chatId).catch(() => false);
  }

  async function storeOutcome(
    stored: StoredRoutine,
    record: RoutineRun,
    { status, note, isByModel }: Outcome,
  ): Promise<void> {
    const hidden = needs
      .secrets()
      .reduce((text, secret) => (secret ? text.replaceAll(secret, "[hidden]") : text), note ?? "");
    Object.assign(record, { status, note: hidden || null, finished_at: Date.now() });
    const { routine } = stored;
    if (status === "done") {
      // Only its failures have paused the routine, so it goes on when it works again.
      if (stored.failedTries >= MOST_FAILED_TRIES && !routine.enabled) {
        routine.enabled = 1;
        stored.triggers = afterPause(stored.triggers);
      }
      routine.consecutive_failures = stored.failedTries = 0;
    }
    if (status === "failed") routine.consecutive_failures++;
    // Failures of a routine that the user has switched off don't count, so a success doesn't switch it on.
    if (status === "failed" && routine.enabled && note !== ROUTINE_FAILURE_MESSAGES.interruptedRestart) {
      const { failedTries, failedAt = 0 } = stored;
      const isCounted =
        failedTries === 0 || Date.now() - failedAt >= OUTAGE_MS || isByModel || (await hasAnswer(record));
      if (isCounted) {
        stored.failedTries++;
        stored.failedAt = Date.now();
      }
      if (stored.failedTries >= MOST_FAILED_TRIES) {
        routine.enabled = 0;
        notices.paused(routine);
      }
    }
    await Promise.all([store.saveRun(record), store.save()]);
  }

  /**
   * Starts a run. `alsoStored` resolves when the time of the routine's next run is on disk, and only then does the run
   * begin its work. If the program crashed before that, the routine would still be due, and its work would be done
   * twice.
   */
  function start(
    stored: StoredRoutine,
    project: string | null,
    alsoStored?: Promise<void>,
  ): Promise<unknown> {
    const routine = { ...stored.routine };
    const { target_branch, use_worktree } = routine;
    const record: RoutineRun = {
      id: randomUUID(),
      routine_id: routine.id,
      label: routine.name,
      status: "running",
      started_at: Date.now(),
      finished_at: null,
      chat_session_id: null,
      config_snapshot_json: JSON.stringify({
        target_project: project,
        target_branch,
        use_worktree: use_worktree === 1,
      }),
      note: null,
    };
    const onDisk = Promise.all([store.saveRun(record), alsoStored]);
    const run: ActiveRun = new ActiveRun(record, routine, {
      windows,
      chatWork: needs.chatWork,
      studioProject: () => (project && owners.studioState(project) ? project : null),
      begin: async () => {
        await onDisk;
        windows.broadcast("routines:changed");
        if (!routine.instructions.trim()) throw new RunFailure(ROUTINE_FAILURE_MESSAGES.noInstructions);
        // Fails if the project's drive doesn't answer. The steps below would wait for the drive and block the whole
        // program.
        if (project)
          await needs.known.open(project).catch((error: Error) => {
            throw new RunFailure(error.message);
          });
        if (project && owners.studioState(project) === "archived") run.end(stopped("projectArchived"));
        if (run.isOver) throw new Error("The run is over.");
        if (project && !isProjectThere(stored, project))
          throw new RunFailure(hostText("runFolderReplaced", { folder: project }));
        const place = await preparePlace(routine, record.id, project, needs.worktrees);
        const workplace = await needs.known.open(place.target_project);
        return { place: { ...place, projectId: workplace.id }, workplace };
      },
      openPage: pages.open,
      save: () => store.saveRun(record),
      storeOutcome: (outcome) => storeOutcome(stored, record, outcome),
      reportFailure,
    });
    active.set(routine.id, run);
    void run.finished.then(() => {
      active.delete(routine.id);
      windows.broadcast("routines:run-finished", record);
      windows.broadcast("routines:changed");
      notices.ended(stored, record, project);
      needs.afterRun();
    });
    return onDisk;
  }

  return {
    folderOf,
    find: (isIt: (record: RoutineRun) => boolean) => [...active.values()].find(({ record }) => isIt(record)),
    all: () => [...active.values()],
    /** whether a run works in this chat */
    isChat: (chatId: string) => [...active.values()].some((run) => run.chatId === chatId),

    /** Starts a routine at once, even a paused one. It runs in `project` if the routine's settings name no project. */
    async runNow(stored: StoredRoutine, project: string | null): Promise<RunNowResult> {
      const { routine } = stored;
      const folder = (await folderOf(stored)) ?? project ?? (await needs.currentProject());
      // A run works in a hidden page of Vantre. When it has ended, it stays in `active` until this page is closed.
      await Promise.all([...active.values()].filter(({ isOver }) => isOver).map(({ finished }) => finished));
      if (active.has(routine.id)) return { started: false, reason: "already running" };
      if (active.size >= MOST_AT_ONCE) return { started: false, reason: "at capacity" };
      if (isAppDisabled(routine)) return { started: false, reason: "app disabled" };
      if (!folder && !routine.use_worktree) return { started: false, reason: "no project" };
      await start(stored, folder);
      return { started: true };
    },

    /**
     * Called when a routine is due. Starts the routine if that's possible now. `spend` stores the time of its next run.
     * If `spend` isn't called, the routine stays due and is offered again later.
     */
    async offer(stored: StoredRoutine, spend: () => Promise<void>): Promise<void> {
      const { routine } = stored;
      const project = (await folderOf(stored)) ?? (await needs.currentProject());
      if (!routine.enabled || !store.get(routine.id)) return;
      const earlier = active.get(routine.id);
      if ((earlier && !earlier.isOver) || isAppDisabled(routine)) return spend();
      // Only the first run that an archived project skips is listed. The others would replace the routine's real runs.
      const [last] = store.runsOf(routine.id);
      const isSkipping = last?.note === ROUTINE_FAILURE_MESSAGES.projectArchived;
      if (isSkipping && project && owners.studioState(project) === "archived") return spend();
      if (earlier || active.size >= MOST_AT_ONCE) return;
      if ((!project && !routine.use_worktree) || !pages.canOpen()) return notices.waiting(routine);
      await start(stored, project, spend());
    },
  };
}
