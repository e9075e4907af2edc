import { create } from "zustand";
import { useShallow } from "zustand/react/shallow";
import type { DagHumanAction, DagPausedAction, DagTask, TaskGraphEvents } from "../../../contract";
import { chatStore } from "../../chat";
import {
  acceptFindings,
  computeCounts,
  type DagSession,
  type DagTasks,
  formatDagCompletionSummary,
  INITIAL_COUNTS,
  tasksNeedingInput,
} from "./session";
import { listHumanReviewTaskIds } from "./taskTree";

export const useDAGStore = create<{ sessions: ReadonlyMap<string, DagSession> }>()(() => ({
  sessions: new Map(),
}));

export const sessionOf = (sessionId: string): DagSession | undefined =>
  useDAGStore.getState().sessions.get(sessionId);

export const useDAGForSession = (sessionId: string): DagSession | undefined =>
  useDAGStore(({ sessions }) => sessions.get(sessionId));

export const useHasTaskGraph = (sessionId: string): boolean =>
  useDAGStore(({ sessions }) => sessions.has(sessionId));

/** The chats that mission control covers. */
export const useChatsBehindPlans = (): string[] =>
  useDAGStore(
    useShallow(({ sessions }) =>
      [...sessions].flatMap(([id, { isDashboardOpen }]) => (isDashboardOpen ? id : [])),
    ),
  );

/** The tasks that wait for the user, in all plans. Each is listed with its plan's chat. */
const waitingTasks = () =>
  new Map(
    [...useDAGStore.getState().sessions].flatMap(([id, session]) =>
      tasksNeedingInput(session).map((task) => [`${id} ${task.id}`, id] as const),
    ),
  );

export const usePlansNeedingInput = (): string[] =>
  useDAGStore(useShallow(() => [...new Set(waitingTasks().values())]));

/** Calls `listener` with the plan's chat whenever another task starts to wait for the user. */
export function onPlanNeedsInput(listener: (sessionId: string) => void): () => void {
  let before = waitingTasks();
  return useDAGStore.subscribe(() => {
    const now = waitingTasks();
    const chats = new Set([...now].flatMap(([task, id]) => (before.has(task) ? [] : id)));
    before = now;
    for (const id of chats) listener(id);
  });
}

/** The ids of the chats whose plans are running. */
export const runningPlans = (): string[] =>
  [...useDAGStore.getState().sessions].flatMap(([id, { isExecuting }]) => (isExecuting ? id : []));

/** Plans that only wait for the user don't count: closing their project interrupts nothing. */
export const countWorkingPlans = (): number =>
  runningPlans().filter((id) => (sessionOf(id)?.counts.running ?? 0) > 0).length;

/** The child chats of running plans, with or without a tab. */
export const childChats = new Set<string>();
export const isDagChildChat = (chatId: string): boolean => childChats.has(chatId);

export type TaskPatches = Iterable<readonly [taskId: string, patch: Partial<DagTask>]>;

const AT_REST = {
  runsElsewhere: false,
  isPlanPending: false,
  isExecuting: false,
  isAllComplete: false,
  isInterrupted: false,
  isCancelled: false,
};

function put(sessionId: string, session: DagSession): void {
  useDAGStore.setState(({ sessions }) => ({ sessions: new Map(sessions).set(sessionId, session) }));
}

/** A plan that another window runs can only be viewed here. */
const mayChange = ({ runsElsewhere }: DagSession, { isDashboardOpen, selectedTaskId }: Partial<DagSession>) =>
  !runsElsewhere || isDashboardOpen !== undefined || selectedTaskId !== undefined;

/** Changes an existing plan. If `make` returns false, nothing changes. */
function change(sessionId: string, make: (session: DagSession) => Partial<DagSession> | false): void {
  const session = sessionOf(sessionId);
  const changed = session && make(session);
  if (session && changed && mayChange(session, changed))
    put(sessionId, {
      ...session,
      ...changed,
      ...(changed.tasks && { counts: computeCounts(changed.tasks) }),
    });
}

/** Tasks that a patch doesn't change stay the same objects, so their views don't render again. */
function patchTasks(sessionId: string, patches: TaskPatches, newTasks: readonly DagTask[] = []): void {
  change(sessionId, (session) => {
    const tasks = new Map(session.tasks);
    let isChanged = newTasks.length > 0;
    for (const task of newTasks) tasks.set(task.id, task);
    for (const [id, patch] of patches) {
      const task = tasks.get(id);
      if (!task || Object.entries(patch).every(([name, value]) => task[name as keyof DagTask] === value))
        continue;
      tasks.set(id, { ...task, ...patch });
      isChanged = true;
    }
    return isChanged && { tasks };
  });
}

const patchTask = (sessionId: string, taskId: string, patch: Partial<DagTask>): void =>
  patchTasks(sessionId, [[taskId, patch]]);

function setPlan(sessionId: string, list: readonly DagTask[], fields: Partial<DagSession>): void {
  const before = sessionOf(sessionId);
  const tasks = new Map(list.map((task) => [task.id, task]));
  put(sessionId, {
    ...AT_REST,
    mainTaskSummary: "",
    projectPath: chatStore.getState().getSessionProject(sessionId) ?? "",
    planNumber: (before?.planNumber ?? 0) + 1,
    isRestored: false,
    isDashboardOpen: before?.isDashboardOpen ?? false,
    selectedTaskId: null,
    resolvingTaskId: null,
    resolveNonce: 0,
    ...fields,
    tasks,
    counts: computeCounts(tasks),
  });
}

const ignore = () => {};

/** A task with a critical finding waits already, and its pause says what the user may decide. */
function letWait(tasks: DagTasks, taskId: string): DagTasks {
  const task = tasks.get(taskId);
  return task && task.pauseInfo?.kind !== "critical_finding"
    ? new Map(tasks).set(taskId, { ...task, phase: "human_review", pauseInfo: undefined })
    : tasks;
}

export const dagActions = {
  setPlan,
  patchTasks,
  patchTask,

  onTasksReady({
    sessionId,
    tasks,
    replace,
    mainTaskSummary = "",
    worktreePath,
  }: Parameters<TaskGraphEvents["dag:tasks-ready"]>[0]) {
    const held = sessionOf(sessionId)?.tasks;
    if (replace || !held)
      return setPlan(sessionId, tasks, { isPlanPending: true, mainTaskSummary, worktreePath });
    // For known tasks only the status is taken from the host: the window has newer texts.
    patchTasks(
      sessionId,
      tasks.map(({ id, status }) => [id, { status }] as const),
      tasks.filter(({ id }) => !held.has(id)),
    );
  },

  onTaskCompleted(sessionId: string, taskId: string, newlyReady: readonly DagTask[]) {
    const phase = sessionOf(sessionId)?.tasks.get(taskId)?.phase === "skipped" ? "skipped" : "completed";
    patchTasks(sessionId, [
      [taskId, { status: "completed", phase, completedAt: new Date().toISOString() }],
      ...newlyReady.map(({ id }) => [id, { status: "ready" }] as const),
    ]);
  },

  /** Both the host and the orchestrator may report the end, but the chat must hear of it only once. */
  onAllComplete(sessionId: string) {
    if (sessionOf(sessionId)?.isAllComplete !== false) return;
    change(sessionId, () => ({ ...AT_REST, isAllComplete: true }));
    const summary = formatDagCompletionSummary(sessionOf(sessionId)?.counts ?? INITIAL_COUNTS);
    window.notificationAPI
      .enqueue({ sessionId, taskId: `dag-complete:${sessionId}`, type: "plan_completed", summary })
      .catch(ignore);
  },

  approvePlan: (id: string) =>
    change(id, ({ isPlanPending }) => isPlanPending && { ...AT_REST, isExecuting: true }),
  /** If the user has just decided about a task, it waits until the decision is applied. The others go on. */
  resumePlan: (id: string, decidedTask = "") =>
    change(
      id,
      ({ isInterrupted, tasks }) =>
        isInterrupted && {
          ...AT_REST,
          isRestored: false,
          isExecuting: true,
          tasks: letWait(tasks, decidedTask),
        },
    ),
  stopDAG: (id: string) =>
    change(id, ({ isExecuting }) => isExecuting && { ...AT_REST, isInterrupted: true }),
  cancelDAG(id: string) {
    const hasRunner = sessionOf(id)?.isExecuting;
    change(id, () => ({ ...AT_REST, isCancelled: true }));
    // Has the host take back what the plan left half done. A running plan's agents must stop first.
    if (!hasRunner)
      window.hostAPI.ipc.invoke("dag:release-plan", { sessionId: id, isCancelled: true }).catch(ignore);
  },

  setDashboardOpen: (id: string, isDashboardOpen: boolean) => change(id, () => ({ isDashboardOpen })),
  selectTask: (id: string, selectedTaskId: string | null) => change(id, () => ({ selectedTaskId })),
  reviewTask: (id: string, selectedTaskId: string) =>
    change(id, () => ({ isDashboardOpen: true, selectedTaskId })),

  /** Without `taskId`, the first task that waits for the user is resolved. */
  resolveTaskInChat: (id: string, taskId?: string) =>
    change(id, ({ tasks, resolveNonce }) => ({
      isDashboardOpen: false,
      resolvingTaskId: taskId ?? listHumanReviewTaskIds(tasks)[0] ?? null,
      resolveNonce: resolveNonce + 1,
    })),
  focusResolution: (id: string, resolvingTaskId: string | null) =>
    change(id, ({ resolveNonce }) => ({ resolvingTaskId, resolveNonce: resolveNonce + 1 })),

  // The orchestrator hears of the user's decision from the host, and sets the task's real status later. The
  // views show the decision at once.

  dispatchHumanAction(
    sessionId: string,
    taskId: string,
    action: Extract<DagHumanAction, { type: "retry" | "skip" }>,
  ) {
    window.hostAPI.ipc.invoke("dag:human-action", { sessionId, taskId, action }).catch(ignore);
    patchTask(sessionId, taskId, action.type === "skip" ? SKIPPED : { ...QUEUED, refinementRounds: 0 });
  },

  dispatchPausedAction(sessionId: string, taskId: string, action: DagPausedAction) {
    window.hostAPI.ipc.invoke("dag:paused-action", { sessionId, taskId, action }).catch(ignore);
    const task = sessionOf(sessionId)?.tasks.get(taskId);
    const phase = task?.pauseInfo?.previousPhase ?? "queued";
    patchTask(
      sessionId,
      taskId,
      action.type === "skip" ? SKIPPED : { ...GOES_ON, phase, findings: acceptFindings(task?.findings) },
    );
  },

  retryFailedTask(sessionId: string, taskId: string) {
    const session = sessionOf(sessionId);
    if (!session?.isExecuting || session.tasks.get(taskId)?.phase !== "failed") return;
    window.hostAPI.ipc.invoke("dag:retry-failed", { sessionId, taskId }).catch(ignore);
    patchTask(sessionId, taskId, QUEUED);
  },
};

export const SKIPPED_BY_USER = "Skipped by user";
const SKIPPED = { phase: "skipped", failReason: SKIPPED_BY_USER, pauseInfo: undefined } as const;
const GOES_ON = { pauseInfo: undefined, failReason: undefined } as const;
const QUEUED = { phase: "queued", failReason: undefined, revisionVerdict: undefined } as const;
