import {
  type EscalationBriefSnapshot,
  isTerminalDagStatus,
  type NewDagTask,
  type PlannedTask,
  statusByDependencies,
  type TaskGraphEvents,
  toPlannedTask,
} from "../../contract";

type Change<C extends keyof TaskGraphEvents> = Omit<Parameters<TaskGraphEvents[C]>[0], "sessionId">;

export type Tell = <C extends keyof TaskGraphEvents>(channel: C, change: Change<C>) => void;

/**
 * A chat can plan its work as a list of tasks. Child chats then carry out these tasks. A `Plan` holds the tasks, and
 * knows which of them may start.
 */
export class Plan {
  readonly tasks = new Map<string, PlannedTask>();
  /** the ids of child chats that have reported their result; the others are reminded to do so */
  readonly reported = new Set<string>();
  /** whether the user has started the plan; tasks that are added later need the user's consent */
  hasBegun = false;
  /** for each task that waits for the user: a text about what has to be decided */
  private briefs: EscalationBriefSnapshot[] = [];
  private readonly briefListeners = new Set<() => void>();

  constructor(tasks: PlannedTask[] = []) {
    for (const task of tasks) this.tasks.set(task.id, task);
  }

  get hasEnded(): boolean {
    return [...this.tasks.values()].every(({ status }) => isTerminalDagStatus(status));
  }

  add(drafts: NewDagTask[]): PlannedTask[] {
    const added = drafts.map((draft) => toPlannedTask(draft, this.tasks));
    for (const task of added) this.tasks.set(task.id, task);
    // The statuses are set when all tasks have been added, since the new tasks may depend on each other.
    for (const task of added) task.status = statusByDependencies(task.dependencies, this.tasks);
    return added;
  }

  update(taskId: string, change: Partial<PlannedTask>, tell: Tell): void {
    const task = this.tasks.get(taskId);
    if (!task) return;
    Object.assign(task, change);
    tell("dag:task-updated", { taskId, task: change });
  }

  /** The caller has to tell Vantre's window about the new description. */
  reword(taskId: string, description: string): void {
    Object.assign(this.tasks.get(taskId) ?? {}, { description });
  }

  rewire(taskId: string, dependencies: string[], tell: Tell): void {
    const task = this.tasks.get(taskId);
    if (!task) return;
    const hasEnded = isTerminalDagStatus(task.status);
    const status = hasEnded ? task.status : statusByDependencies(dependencies, this.tasks);
    this.update(taskId, { status, dependencies }, tell);
  }

  complete(taskId: string, completedBy: string, tell: Tell): void {
    const task = this.tasks.get(taskId);
    if (!task) return;
    Object.assign(task, { status: "completed", completedBy, completedAt: new Date().toISOString() });
    const newlyReadyTasks = this.release();
    tell("dag:task-completed", { taskId, newlyReadyTasks });
    this.goOn(newlyReadyTasks, tell);
  }

  skip(task: PlannedTask, skipReason: string, tell: Tell): void {
    Object.assign(task, { status: "skipped", skipReason });
    tell("dag:task-updated", { taskId: task.id, task: { status: "skipped", phase: "skipped", skipReason } });
    this.goOn(this.release(), tell);
  }

  private release(): PlannedTask[] {
    const released = [...this.tasks.values()].filter(
      ({ status, dependencies }) =>
        (status === "blocked" || status === "pending") &&
        statusByDependencies(dependencies, this.tasks) === "ready",
    );
    for (const task of released) task.status = "ready";
    return released;
  }

  private goOn(released: PlannedTask[], tell: Tell): void {
    if (released.length) tell("dag:tasks-ready", { tasks: released });
    if (this.hasEnded) tell("dag:all-complete", {});
  }

  briefOf(taskId: string): string | undefined {
    return this.briefs.find((brief) => brief.taskId === taskId)?.xml;
  }

  setBriefs(briefs: EscalationBriefSnapshot[]): void {
    this.briefs = briefs;
    for (const listener of [...this.briefListeners]) listener();
  }

  /** Returns why a task waits for the user, or undefined if it doesn't wait. */
  reasonOf(taskId: string): string | undefined {
    return this.briefOf(taskId)?.match(/<reason>(.*?)<\/reason>/s)?.[1];
  }

  /**
   * Resolves when the task stops waiting for the user, when its reason for waiting changes, or when the signal aborts.
   */
  reasonChanged(taskId: string, signal: AbortSignal): Promise<void> {
    const before = this.reasonOf(taskId);
    return new Promise((resolve) => {
      const check = () => {
        if (!signal.aborted && this.reasonOf(taskId) === before) return;
        this.briefListeners.delete(check);
        resolve();
      };
      this.briefListeners.add(check);
      signal.addEventListener("abort", check, { once: true });
      check();
    });
  }
}
