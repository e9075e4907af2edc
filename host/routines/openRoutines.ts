/**
 * Routines are prompts that an agent runs unattended.
 * - `schedule/` finds out when a routine is due.
 * - `place/` prepares the folder in which a run works.
 * - `run/` carries out the run in a hidden page of Vantre and stores the outcome.
 * - `tools/` lets agents manage routines.
 */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import {
  hostText,
  LogCategory,
  type Routine,
  type RoutineInput,
  type RoutineRun,
  type RoutineTrigger,
  type RunNowResult,
  readRunConfigSnapshot,
  USER_ROUTINES_APP_ID,
} from "../../contract";
import type { Agent } from "../agent/openAgent";
import type { Caller } from "../channels";
import type { OpenChats } from "../chats/openChats";
import type { Settings } from "../settings/openSettings";
import type { Vault } from "../settings/openVault";
import type { KnownProjects, Project } from "../storage/knownProjects";
import type { Log } from "../storage/log";
import { realFolder } from "../storage/realFolder";
import type { OpenTurns } from "../turns/openTurns";
import type { WindowProjects } from "../windows/windowProjects";
import type { Windows } from "../windows/windows";
import { createWorktrees } from "./place/worktrees";
import { type CheckedInput, checkInput, modelOfChoice } from "./routineInput";
import { openRoutineStore, type RoutineStore, type StoredRoutine } from "./routineStore";
import { createChatWork } from "./run/chatWork";
import { createExecutorBrowser } from "./run/executorBrowser";
import { createNotices } from "./run/notices";
import { failed } from "./run/outcome";
import { createRunner, type RoutineOwners, type Runner } from "./run/runner";
import { createRunPages } from "./run/runPages";
import { type Scheduler, startScheduler } from "./schedule/scheduler";
import { afterPause } from "./schedule/triggers";
import { addRoutineTools } from "./tools/addRoutineTools";

export interface RoutinesNeeds {
  dataDir: string;
  known: KnownProjects;
  windows: Windows;
  projects: WindowProjects;
  chats: Pick<
    OpenChats,
    "history" | "record" | "create" | "change" | "remove" | "removeWithFolder" | "onChange"
  >;
  turns: OpenTurns;
  agent: Pick<Agent, "tasks" | "notifications" | "requests" | "tools">;
  vault: Pick<Vault, "secrets">;
  settings: Pick<Settings, "get">;
  log: Pick<Log, "warn">;
  owners: RoutineOwners;
  tellUser(what: string): void;
}

/** The errors that these functions throw are written for the user. */
export interface Routines extends Pick<RoutineStore, "all" | "runsOf" | "inPlace"> {
  get(routineId: string): StoredRoutine;
  /** Like `all`, but first finds out whether the user has renamed the folders of the routines' projects. */
  list(): Promise<StoredRoutine[]>;
  create(input: RoutineInput, appId?: string): Promise<Routine>;
  update(routineId: string, input: RoutineInput): Promise<Routine>;
  /** also stops the current run; an installed app's routine can only be removed by the app itself */
  remove(routineId: string, options?: { byItsApp: true }): Promise<void>;
  /** calls `listener` when a run has begun, changed or ended */
  onRunSaved(listener: (run: RoutineRun) => void): void;
  setEnabled(routineId: string, enabled: boolean): Promise<void>;
  /** `project` is where the run works if the routine's settings name no project */
  runNow(routineId: string, project: string | null): Promise<RunNowResult>;
  findActiveRun: Runner["find"];
  /**
   * Returns the project whose MCP servers run in this one: for the worktree of a run it's the project that the worktree
   * belongs to. The servers may start scripts of the worktree's branch, which can come from a stranger. So this is only
   * for routines that may run commands.
   */
  sourceOf(project: Project): Project;
  markPageReady(page: Caller): void;
  /** starts the schedule; the pages that carry out runs are loaded from `address` */
  start(address: string): void;
  close(): Promise<void>;
}

export async function openRoutines(
  needs: RoutinesNeeds,
  browser = createExecutorBrowser(join(needs.dataDir, "routines", "browser")),
): Promise<Routines> {
  const { known, windows, projects, chats, turns, agent, owners } = needs;
  // `tidyWorktrees` compares paths in this folder with the paths of open projects. A project's path contains no
  // symbolic links, so this path mustn't contain any either.
  const folder = join(realFolder(needs.dataDir), "routines");
  const reportFailure = (error: unknown) =>
    needs.log.warn(LogCategory.ROUTINES, "A routine met a failure: {}", error);
  const store = await openRoutineStore(folder, known, needs.tellUser, (runs) => {
    for (const run of runs) forgetChat(run).catch(reportFailure);
  });
  /**
   * Returns the model for a routine whose settings name none. The routine then keeps this model. If it followed the
   * user's later choices for chats, its project could be sent to another provider.
   */
  const defaultModel = () => modelOfChoice(needs.settings.get("selectedModelPreset"));
  const nameless = store.all().filter(({ routine }) => !routine.model_preset);
  for (const { routine } of nameless) routine.model_preset = defaultModel();
  if (nameless.length > 0) await store.save();
  let address = "";
  let scheduler: Scheduler | undefined;
  let lastBound: string | null = null;
  let tidying = Promise.resolve();

  const shownProjects = () => projects.windows().flatMap((windowId) => projects.of(windowId)?.folder ?? []);
  const pages = createRunPages({ windows, projects, browser, address: () => address, reportFailure });
  const worktrees = createWorktrees(join(folder, "worktrees"), {
    store,
    known,
    chats,
    tellUser: needs.tellUser,
  });
  const runListeners: ((run: RoutineRun) => void)[] = [];
  const saveRun = (run: RoutineRun) => {
    for (const listener of runListeners) listener(run);
    return store.saveRun(run);
  };
  const runner = createRunner({
    store: { ...store, saveRun },
    windows,
    pages,
    worktrees,
    owners,
    known,
    chatWork: createChatWork(turns, agent, chats),
    notices: createNotices(windows),
    currentProject: async () => lastBound ?? shownProjects().at(-1) ?? projects.lastClosed(),
    secrets: needs.vault.secrets,
    afterRun: () => {
      scheduler?.wake();
      tidyWorktrees();
    },
    reportFailure,
  });

  /** Deletes the chat of a removed run. If the user has the chat open, it becomes an ordinary chat instead. */
  async function forgetChat(run: RoutineRun): Promise<void> {
    const { target_project: folder } = readRunConfigSnapshot(store.inPlace(run));
    if (!folder || !run.chat_session_id) return;
    const project = known.at(folder);
    const chat = await chats.record(project, run.chat_session_id);
    if (chat?.sessionType !== "routine") return;
    if (chat.isOpen) await chats.change(project, chat.id, () => ({ sessionType: undefined }));
    else await chats.remove(project, chat.id);
  }

  function tidyWorktrees(): void {
    const inUse = () => [...shownProjects(), ...runner.all().flatMap((run) => run.workplace?.folder ?? [])];
    tidying = tidying.then(() => worktrees.tidy(inUse, reportFailure)).catch(reportFailure);
  }

  // A due routine may be waiting until a window shows a project.
  projects.onBind((windowId) => {
    lastBound = projects.of(windowId)?.folder ?? lastBound;
    scheduler?.wake();
    // If the project's folder was renamed, Git's links to its worktrees need a repair.
    tidyWorktrees();
  });
  turns.onStop((chatId, { by }) => {
    const run = runner.find((record) => record.chat_session_id === chatId);
    // If the turn hangs, the run's own page stops it and reports the outcome. So the run isn't ended here.
    return by && run && !run.isIn(by) && run.stop();
  });
  turns.onTurn({
    // When the user writes in the chat of an ended run, the chat becomes an ordinary one.
    admitted({ project, chatId, userPrompt }) {
      if (userPrompt === undefined || runner.isChat(chatId)) return;
      const makeOwn = async () => {
        if ((await chats.record(project, chatId))?.sessionType === "routine")
          await chats.change(project, chatId, () => ({ sessionType: undefined }));
      };
      makeOwn().catch(reportFailure);
    },
    ended: () => {},
  });
  // Stops a run whose chat was deleted. Otherwise the run would go on without a record.
  chats.onChange(({ project, chatId, isListChanged }) => {
    const run = isListChanged && runner.find((record) => record.chat_session_id === chatId);
    if (run && run.workplace?.id === project.id)
      chats.record(project, chatId).then((record) => (record ? undefined : run.stop()), reportFailure);
  });

  function check(input: RoutineInput, before?: RoutineTrigger[]): CheckedInput {
    const checked = checkInput(input, before);
    checked.fields.model_preset ??= defaultModel();
    return checked;
  }

  function get(routineId: string): StoredRoutine {
    const stored = store.get(routineId);
    if (!stored) throw new Error(hostText("routineGone", { id: routineId }));
    return stored;
  }

  const idOf = ({ target_project: folder }: Pick<Routine, "target_project">) =>
    folder ? known.at(folder).id : undefined;

  async function announce(saved: Promise<void>): Promise<void> {
    await saved;
    windows.broadcast("routines:changed");
    scheduler?.wake();
  }

  /** Changes a routine. If saving fails, the change is undone, since the user is told that nothing was saved. */
  async function change(
    stored: StoredRoutine,
    fields: Partial<Routine>,
    triggers: RoutineTrigger[],
    projectId: string | undefined,
  ) {
    const before = { routine: { ...stored.routine }, triggers: stored.triggers, projectId: stored.projectId };
    Object.assign(stored.routine, fields);
    Object.assign(stored, { triggers, projectId });
    await announce(
      store.save().catch((error) => {
        Object.assign(stored.routine, before.routine);
        stored.projectId = before.projectId;
        // If the scheduler has set new times meanwhile, these stay.
        if (stored.triggers === triggers) stored.triggers = before.triggers;
        throw error;
      }),
    );
  }

  const routines: Routines = {
    all: store.all,
    runsOf: store.runsOf,
    inPlace: store.inPlace,
    get,
    async list() {
      await Promise.all(store.all().map(runner.folderOf));
      return store.all();
    },
    async create(input, appId = USER_ROUTINES_APP_ID) {
      const { fields, triggers } = check(input);
      const routine: Routine = {
        id: randomUUID(),
        ...fields,
        enabled: 1,
        consecutive_failures: 0,
        app_id: appId,
      };
      await announce(store.add({ routine, triggers, failedTries: 0, projectId: idOf(fields) }));
      return routine;
    },
    async update(routineId, input) {
      const stored = get(routineId);
      const { fields, triggers } = check(input, stored.triggers);
      // If the folder holds another project by now, the routine moves to that project.
      await change(stored, fields, triggers, idOf(fields));
      return stored.routine;
    },
    onRunSaved: (listener) => void runListeners.push(listener),
    async remove(routineId, options) {
      const { app_id } = get(routineId).routine;
      if (!options?.byItsApp && app_id !== USER_ROUTINES_APP_ID && owners.appState(app_id))
        throw new Error(hostText("routineOfApp"));
      void runner.find((record) => record.routine_id === routineId)?.stop();
      await announce(store.remove(routineId));
    },
    async setEnabled(routineId, enabled) {
      const stored = get(routineId);
      let { triggers } = stored;
      if (enabled && !stored.routine.enabled) {
        triggers = afterPause(triggers);
        stored.failedTries = 0;
      }
      await change(stored, { enabled: enabled ? 1 : 0 }, triggers, stored.projectId);
    },
    runNow: async (routineId, project) => runner.runNow(get(routineId), project),
    findActiveRun: runner.find,
    sourceOf(project) {
      const worktree = [...store.worktrees].find(({ workFolder }) => workFolder === project.folder);
      const permission = worktree && store.get(worktree.routineId)?.routine.permission_mode;
      return worktree && permission === "all" ? known.get(worktree.projectId) : project;
    },
    markPageReady: pages.markReady,
    start(windowAddress) {
      address = windowAddress;
      const timesMoved = () => windows.broadcast("routines:changed");
      scheduler = startScheduler({ store, offer: runner.offer, timesMoved, reportFailure });
      tidyWorktrees();
    },
    async close() {
      scheduler?.stop();
      const runs = runner.all();
      for (const run of runs) run.end(failed("interruptedRestart"));
      await Promise.all([...runs.map(({ stored }) => stored), browser.end()]);
    },
  };
  addRoutineTools(agent.tools, routines);
  return routines;
}
