/*
 * Changes the plan while it runs, by splitting a task into a chain of subtasks or by putting a new
 * prerequisite before it. Both handlers first ask the guardrails, and a refusal parks the task for
 * human review before anything has changed. Otherwise they work out the new tasks and the new
 * dependency lists, and hand both to changePlan, which patches the store and tells the host.
 */
import { type NewDagTask, statusByDependencies, type TaskDraft, toPlannedTask } from "../../../contract";
import { dagActions, type TaskPatches } from "../store/dagStore";
import { checkMutationGuardrails } from "./decisions";
import { beginAnew, type DagTaskEntry } from "./entry";
import { type Run, warn } from "./run";

/** Replaces a task with a chain of subtasks. */
export async function handleSplitTask(run: Run, entry: DagTaskEntry, drafts: TaskDraft[]): Promise<void> {
  const { id, dependencies, splitGeneration = 0 } = run.taskOf(entry);
  const refusal = checkMutationGuardrails(run.session.tasks, id, drafts.length, true);
  if (refusal) return run.park(entry, "human_review", refusal);
  // Numbers start at 1, so at a given index idOf(index) names the subtask before. Splitting "a" in
  // three gives a-split-1 with the old dependencies of "a", a-split-2 after a-split-1, and
  // a-split-3 after a-split-2. Tasks that waited for "a" then wait for a-split-3.
  const idOf = (number: number) => `${id}-split-${number}`;
  const subtasks = drafts.map(({ title, description }, index) => ({
    id: idOf(index + 1),
    title,
    description,
    dependencies: index ? [idOf(index)] : [...dependencies],
    splitGeneration: splitGeneration + 1,
  }));
  // Read from the plan, because dependent tasks that haven't started have no entry.
  const rewired = [...run.session.tasks.values()]
    .filter((task) => task.dependencies.includes(id))
    .map(
      (task) =>
        [task.id, task.dependencies.map((other) => (other === id ? idOf(drafts.length) : other))] as const,
    );
  const reason = `Split into ${drafts.length} subtasks`;
  entry.phase = "superseded";
  entry.failureReason = reason;
  run.unlinkChildrenOf(entry);
  // Not awaited here: changePlan must patch the store in the same synchronous stretch, or other
  // code could run while dependents still point to the replaced task.
  const failed = window.hostAPI.ipc.invoke("dag:fail-task", { sessionId: run.sessionId, taskId: id, reason });
  await changePlan(run, subtasks, rewired, [failed], [[id, { status: "failed", phase: "superseded" }]]);
}

/** Adds a task on which this one depends. After it, this task starts again from the beginning. */
export async function handleAddPrerequisite(
  run: Run,
  entry: DagTaskEntry,
  { title, description, deps }: TaskDraft & { deps: string[] },
): Promise<void> {
  const { id, dependencies } = run.taskOf(entry);
  const refusal = checkMutationGuardrails(run.session.tasks, id, 1, false);
  if (refusal) return run.park(entry, "human_review", refusal);
  const prerequisite = { id: `${id}-prereq-${Date.now()}`, title, description, dependencies: deps };
  beginAnew(entry);
  entry.refinementRounds++;
  await changePlan(run, [prerequisite], [[id, [...dependencies, prerequisite.id]]]);
}

/** Changes the plan in the store and the host at the same time, so that a stop or save never sees half of a change. */
async function changePlan(
  run: Run,
  added: NewDagTask[],
  rewired: (readonly [taskId: string, dependencies: string[]])[],
  begun: Promise<unknown>[] = [],
  patches: TaskPatches = [],
): Promise<void> {
  const { sessionId } = run;
  const { invoke } = window.hostAPI.ipc;
  const tasks = new Map(run.session.tasks);
  // Each task joins the copied map before the next is planned, so a later subtask can find its
  // predecessor there, and the session's own map stays untouched.
  const newTasks = added.map((draft) => {
    const task = toPlannedTask(draft, tasks);
    tasks.set(task.id, task);
    return task;
  });
  // A skipped task stays skipped. Others get their status from the new dependencies, looked up in
  // the map that already holds the added tasks.
  const waiting = rewired.map(([id, dependencies]) => {
    const status =
      tasks.get(id)?.status === "skipped" ? "skipped" : statusByDependencies(dependencies, tasks);
    return [id, { dependencies, status }] as const;
  });
  run.publish();
  dagActions.patchTasks(sessionId, [...patches, ...waiting], newTasks);
  const told = Promise.all([
    ...begun,
    invoke("dag:add-tasks", { sessionId, tasks: added }),
    ...rewired.map(([taskId, newDeps]) => invoke("dag:rewire-dependencies", { sessionId, taskId, newDeps })),
  ]);
  // A rejected call ends in a warning and isn't thrown, so the store keeps its change even if the
  // host refused its own.
  await run.wait(told.catch((error) => warn("The host didn't take a change of the plan", error)));
}
