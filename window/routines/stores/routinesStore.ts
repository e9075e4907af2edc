/*
 * Holds the routines, one set of runs and the current view, and passes the views' calls on to the
 * host. Most answers go through `ask`, which turns a failure into null and a stored `error`, or
 * through `readOr` with a fallback. `loadRuns` handles its errors itself, because outdated ones
 * must be dropped. Creating, updating and deleting go through `change`, which reads the list again
 * instead of patching it, and `initListener` ties the host's events to `reload`.
 */
import { create } from "zustand";
import type {
  OrError,
  ProjectBranches,
  Routine,
  RoutineInput,
  RoutineRun,
  RoutineWithTriggers,
  RunNowResult,
  SchedulePreview,
} from "../../../contract";
import { getHostErrorMessage, keepOverReload, LogCategory, logger } from "../../core";
import { useNotificationQueueStore } from "../../notices";
import { formatRoutineNotice } from "../texts/formatRoutineNotice";
import type { RoutinesView } from "./routinesView";
import { useRoutineUnreadStore } from "./unreadStore";
import { readOr, unwrapRoutinesResult } from "./unwrapRoutinesResult";

export interface RoutinesStore {
  routines: Routine[];
  /** the runs of `runsRoutineId`, or of all routines if that is undefined; newest first */
  runs: RoutineRun[];
  runsRoutineId: string | undefined;
  view: RoutinesView;
  /** by routine: when "Run now" was last pressed; removed if the host refuses */
  lastKickedAt: Record<string, number>;
  loading: boolean;
  /** the error of the last failed call */
  error: string | null;

  setView(view: RoutinesView): void;
  load(): Promise<void>;
  loadRuns(routineId?: string): Promise<void>;
  /** loads runs without changing the store */
  peekRuns(routineId?: string): Promise<RoutineRun[]>;
  getDetail(id: string): Promise<RoutineWithTriggers | null>;
  createRoutine(input: RoutineInput): Promise<Routine | null>;
  updateRoutine(id: string, input: RoutineInput): Promise<Routine | null>;
  deleteRoutine(id: string): Promise<boolean>;
  setEnabled(id: string, enabled: boolean): Promise<void>;
  runNow(id: string): Promise<RunNowResult | null>;
  stopRun(runId: string, routineId?: string): Promise<{ stopped: boolean } | null>;
  previewRuns(schedule: SchedulePreview): Promise<number[]>;
  validateCron(expression: string): Promise<boolean>;
  listBranches(path: string): Promise<ProjectBranches>;
  initListener(): () => void;
}

/**
 * Looked up at each call and not once at load, so the module can be evaluated before the bridge is
 * on `window`.
 */
const api = () => window.routinesAPI;

export const useRoutinesStore = create<RoutinesStore>()((set, get) => {
  // Numbers the calls of `loadRuns`, so that an answer can tell whether a newer call has been made
  // since. It's kept out of the state because no view depends on it.
  let lastRunsRequest = 0;

  /** Returns null on failure, and stores the reason in `error`. */
  async function ask<Answer>(label: string, asked: Promise<OrError<Answer>>): Promise<Answer | null> {
    try {
      return unwrapRoutinesResult(await asked, label);
    } catch (error) {
      set({ error: getHostErrorMessage(error) });
      return null;
    }
  }

  // The reload is awaited, so the list has been requested again and answered when the caller goes
  // on. It's skipped after a failure, since `load` begins by clearing `error` and would wipe the
  // reason just stored.
  async function change<Answer>(label: string, asked: Promise<OrError<Answer>>): Promise<Answer | null> {
    const answer = await ask(label, asked);
    if (answer) await get().load();
    return answer;
  }

  // Passing the present `runsRoutineId` refreshes the runs that are loaded now, without switching
  // to those of another routine.
  function reload(): void {
    void get().load();
    void get().loadRuns(get().runsRoutineId);
  }

  return {
    routines: [],
    runs: [],
    runsRoutineId: undefined,
    view: keepOverReload("routinesView", () => get().view) ?? { kind: "list" },
    lastKickedAt: {},
    loading: false,
    error: null,

    setView: (view) => set({ view }),
    load: async () => {
      set({ loading: true, error: null });
      // A failed call gives null, and spreading null adds nothing: the old routines stay, and only
      // `loading` changes.
      set({ ...(await ask("list routines", api().list())), loading: false });
    },
    loadRuns: async (routineId) => {
      const request = ++lastRunsRequest;
      // When the routine changes, the old runs go at once and don't stay under the new id until
      // the answer arrives. A reload for the same id keeps them, so the list doesn't flash empty.
      if (routineId !== get().runsRoutineId) set({ runs: [], runsRoutineId: routineId });
      try {
        const { runs } = unwrapRoutinesResult(await api().listRuns(routineId), "list runs");
        if (request === lastRunsRequest) set({ runs });
      } catch (error) {
        if (request === lastRunsRequest) set({ error: getHostErrorMessage(error) });
      }
    },
    peekRuns: async (routineId) => (await readOr(api().listRuns(routineId), null))?.runs ?? [],
    getDetail: (id) => ask("get routine", api().get(id)),
    createRoutine: (input) => change("create routine", api().create(input)),
    updateRoutine: (id, input) => change("update routine", api().update(id, input)),
    deleteRoutine: async (id) => {
      // After a failed deletion the unread state is left alone. After a successful one it's
      // fetched again, but the caller doesn't wait for it.
      if (!(await change("delete routine", api().delete(id)))) return false;
      void useRoutineUnreadStore.getState().refresh();
      return true;
    },
    setEnabled: async (id, enabled) => {
      // The list shows the switch at once, before the host has answered. The record holds the flag
      // as 1 or 0, not as a boolean.
      const switched = (routine: Routine): Routine => ({ ...routine, enabled: enabled ? 1 : 0 });
      set({ routines: get().routines.map((routine) => (routine.id === id ? switched(routine) : routine)) });
      // If the call fails, reading the list again brings back the host's value in place of the
      // assumed one.
      if (!(await ask("set enabled", api().setEnabled(id, enabled)))) await get().load();
    },
    runNow: async (id) => {
      // Set before the call, so the press is known to the views while the host is still deciding.
      set({ lastKickedAt: { ...get().lastKickedAt, [id]: Date.now() } });
      const result = await ask("run now", api().runNow(id));
      if (!result?.started) {
        // Copies the map without this id. It's read anew after the await, so presses on other
        // routines made in the meantime aren't lost.
        const { [id]: _refused, ...lastKickedAt } = get().lastKickedAt;
        set({ lastKickedAt });
      }
      // A refusal is an answer too, so the runs are loaded after it as well; only a failed call
      // skips this. The store's `runs` switch to this routine if they belonged to another.
      if (result) void get().loadRuns(id);
      return result;
    },
    stopRun: async (runId, routineId) => {
      const result = await ask("stop run", api().stopRun(runId));
      // Without a `routineId`, the runs that are loaded now are refreshed, whether they belong to
      // one routine or to all.
      if (result) void get().loadRuns(routineId ?? get().runsRoutineId);
      return result;
    },
    previewRuns: (schedule) => readOr(api().previewRuns(schedule), []),
    validateCron: (expression) => readOr(api().validateCron(expression), false),
    listBranches: (path) => readOr(api().listBranches(path), { branches: [], current: null }),
    initListener: () => {
      const endNotices = api().onNotify((notice) => {
        const text = formatRoutineNotice(notice);
        logger.info(LogCategory.ROUTINES, "Routine notification ({}): {}", notice.level, text);
        useNotificationQueueStore.getState().showTransientToast(text, notice.level);
        reload();
      });
      const endChanges = api().onChanged(reload);
      return () => {
        endNotices();
        endChanges();
      };
    },
  };
});
