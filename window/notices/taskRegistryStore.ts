/*
 * Keeps the known background tasks by id, with an index from tool calls to task ids. Host events
 * fill both maps once the listener runs, and a single task can be requested from the host to
 * correct what this window knows. Incoming values are checked before they are stored. Each change
 * creates new maps where needed and raises the revision, so subscribers notice it.
 */
import { create } from "zustand";
import { type BackgroundTask, isRecord } from "../../contract";

/**
 * Tasks with these statuses aren't read from the host again.
 */
const TERMINAL_TASK_STATUSES: readonly string[] = ["completed", "failed", "cancelled"];

interface TaskRegistryStore {
  /** in the order in which this window first heard of them */
  _tasksById: ReadonlyMap<string, BackgroundTask>;
  /**
   * Several calls can lead to the same task. If two tasks name the same call, the later one gets
   * it.
   */
  _taskIdByToolCallId: ReadonlyMap<string, string>;
  _revision: number;

  getTask(taskId: string): BackgroundTask | undefined;
  getTaskByToolCallId(toolCallId: string): BackgroundTask | undefined;
  getTasksBySession(sessionId: string): BackgroundTask[];
  /** Follows the host's tasks until the returned function is called. */
  initListener(): () => void;
  /** Reads a task from the host again, since this window may have missed its end. */
  reconcileTaskFromMain(taskId: string): Promise<void>;
}

const isTask = (value: unknown): value is BackgroundTask => isRecord(value) && typeof value.id === "string";

/**
 * Shared by all callers in this window, and also the sign that the listener is running.
 */
let stopListening: (() => void) | undefined;

/** The host's background tasks that this window knows. */
export const useTaskRegistryStore = create<TaskRegistryStore>()((set, get) => {
  // Setting a known id keeps its place in the map, so updates don't change the order. A task
  // without a tool call leaves the index as it is.
  const upsert = (task: BackgroundTask) =>
    set(({ _tasksById, _taskIdByToolCallId, _revision }) => ({
      _tasksById: new Map(_tasksById).set(task.id, task),
      _taskIdByToolCallId: task.toolCallId
        ? new Map(_taskIdByToolCallId).set(task.toolCallId, task.id)
        : _taskIdByToolCallId,
      _revision: _revision + 1,
    }));

  const remove = (taskId: string) => {
    const { _tasksById, _taskIdByToolCallId, _revision } = get();
    const task = _tasksById.get(taskId);
    if (!task) return;
    // Both parts must match. If tasks 1 and 2 name the same call and 2 came last, the entry leads
    // to 2 and has to survive the removal of 1.
    const isItsCall = ([callId, id]: [string, string]) => callId === task.toolCallId && id === taskId;
    set({
      _tasksById: new Map([..._tasksById].filter(([id]) => id !== taskId)),
      _taskIdByToolCallId: new Map([..._taskIdByToolCallId].filter((entry) => !isItsCall(entry))),
      _revision: _revision + 1,
    });
  };

  const takeTask = (_event: unknown, change: unknown) => {
    if (isRecord(change) && isTask(change.task)) upsert(change.task);
  };

  return {
    _tasksById: new Map(),
    _taskIdByToolCallId: new Map(),
    _revision: 0,

    getTask: (taskId) => get()._tasksById.get(taskId),
    getTaskByToolCallId: (toolCallId) =>
      get()._tasksById.get(get()._taskIdByToolCallId.get(toolCallId) ?? ""),
    getTasksBySession: (sessionId) =>
      [...get()._tasksById.values()].filter((task) => task.sessionId === sessionId),

    initListener: () => {
      // Callers share one subscription, so the first one to stop it ends it for all.
      if (stopListening) return stopListening;
      const { ipc } = window.hostAPI;
      const stops = [
        ipc.on("task:registered", takeTask),
        ipc.on("task:status-changed", takeTask),
        ipc.on("task:removed", (_event, change: unknown) => {
          if (isRecord(change) && typeof change.taskId === "string") remove(change.taskId);
        }),
      ];
      stopListening = () => {
        for (const stop of stops) stop();
        // Lets a later initListener subscribe again.
        stopListening = undefined;
      };
      return stopListening;
    },

    reconcileTaskFromMain: async (taskId) => {
      const known = get().getTask(taskId);
      if (!known || TERMINAL_TASK_STATUSES.includes(known.status)) return;
      try {
        const task: unknown = await window.hostAPI.ipc.invoke("task:get", taskId);
        // The task may have been removed while the host was answering, and storing the answer
        // would bring it back.
        if (!get().getTask(taskId)) return;
        // An answer that isn't a task removes the entry, while a failed request keeps it.
        if (isTask(task)) upsert(task);
        else remove(taskId);
      } catch {
        // The known state of the task is kept.
      }
    },
  };
});
