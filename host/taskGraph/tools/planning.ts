/*
 * Gives a chat the tools that create a plan, add a task to it, leave a task out and show where
 * tasks stand. The plans lie in the shared `graphs`, by chat id, so each call looks up the chat's
 * current plan and doesn't rely on one from an earlier call. Changes follow one path: arguments
 * are checked first, then agents' unfinished changes are taken back where tasks go away, then the
 * plan changes and the chat's page is told. What a tool returns is written for the model,
 * including what it must pass on to the user.
 */
import { isTerminalDagStatus, PermissionMode, type PlannedTask } from "../../../contract";
import { type Tool, ToolError } from "../../agent/tools/tool";
import type { Graphs } from "../graphs";
import { Plan } from "../plan";
import { leftChanged, sayLeft } from "../unfinishedWork";
import { consentToWords, spellTasks } from "./consentToWords";
import { readNewTasks, requiredText, TASK } from "./readTasks";

/**
 * Throws instead of returning undefined, so callers can use the plan at once and the model reads
 * how to get one. ResolveDAGTask relies on this as well.
 */
export function planOf(graphs: Graphs, chatId: string): Plan {
  const plan = graphs.plans.get(chatId);
  if (!plan) throw new ToolError("This chat has no plan. CreatePlan makes one.");
  return plan;
}

/**
 * The error lists the ids that exist, so the model can correct a mistyped one without another
 * call.
 */
function taskOf({ tasks }: Plan, taskId: string): PlannedTask {
  const task = tasks.get(taskId);
  if (!task)
    throw new ToolError(`The plan has no task "${taskId}". It has: ${[...tasks.keys()].join(", ")}.`);
  return task;
}

/** Takes back what the agents of these tasks have changed. Returns what the model must know about it. */
async function takeBack({ unfinished }: Graphs, tasks: Iterable<PlannedTask>, what: string): Promise<string> {
  const results = await unfinished.takeBack(tasks);
  // One reverted task is enough for the sentence below; tasks whose changes stayed are told of
  // separately.
  const isTakenBack = results.some(({ reverted }) => reverted);
  const stays = sayLeft(leftChanged(results));
  const taken = isTakenBack ? ` What agents had changed for ${what} was taken back.` : "";
  // Callers append this straight to their own sentence, hence the leading space. If nothing was
  // reverted and nothing stays, the result is empty and the answer reads as usual.
  return taken + (stays && `${stays} Tell the user.`);
}

/**
 * The four constants are defined further down. They are read when this function is called, so it
 * must not be called while the module is still loading.
 */
export const planningTools = (graphs: Graphs): Tool[] =>
  [createPlan, createTask, skipTask, inspectDagTask].map((create) => create(graphs));

const createPlan = (graphs: Graphs): Tool => ({
  name: "CreatePlan",
  description:
    'Plans a goal of several components as a graph of tasks, in place of the chat\'s earlier plan. Once the user approves it, other agents write failing tests for each task and make them pass, several tasks at once. Make few tasks, each testable alone. An agent sees only the summary and its own task, so each description must be complete by itself. Let tasks that touch the same file depend on each other. Make no task such as "write tests". Do small changes yourself instead.',
  parameters: {
    type: "object",
    properties: {
      summary: { type: "string", description: "The whole goal, in a few sentences" },
      tasks: { type: "array", items: TASK },
    },
    required: ["summary", "tasks"],
  },
  prepare: ({ summary, tasks }, { chatId, page, mode }) => ({
    run: async () => {
      // A running plan's agents still change files, so neither the plan nor their work may be
      // replaced under them.
      if (graphs.isRunning(chatId))
        throw new ToolError(
          "The present plan is still running. The user must stop it before another takes its place.",
        );
      const mainTaskSummary = requiredText(summary, "The summary");
      const plan = new Plan();
      // The new plan is still empty, so ids are compared only among the new tasks, and an id of
      // the earlier plan may be used again. Bad arguments throw here, before any work of the
      // earlier plan is undone.
      const added = plan.add(readNewTasks(tasks, plan.tasks));
      const takenBack = await takeBack(
        graphs,
        graphs.plans.get(chatId)?.tasks.values() ?? [],
        "unfinished tasks of the earlier plan",
      );
      // Comes after the taking back, so the earlier plan stays in place if that throws.
      graphs.plans.set(chatId, plan);
      graphs.teller(page, chatId)("dag:tasks-ready", { tasks: added, replace: true, mainTaskSummary });
      // The mode is asked for now, not when the call was prepared, since the answer must tell the
      // model whether the user still has to start the plan.
      const start =
        mode() === PermissionMode.EverythingYes
          ? "It starts by itself."
          : 'It starts only when they press "Execute Plan"; neither you nor a message in the chat can start it. Tell them so.';
      return {
        raw: `The plan of ${added.length} task(s) is shown to the user. ${start} You will be told when it has ended. Don't do the tasks yourself; end your turn now.${takenBack}`,
      };
    },
  }),
});

const createTask = (graphs: Graphs): Tool => ({
  name: "CreateTask",
  description: "Adds one task to the chat's plan.",
  parameters: TASK,
  prepare(input, { chatId, page, mode }) {
    // This plan is remembered for `run`. The user may take a while to consent, and the consent
    // holds for this plan alone.
    const plan = planOf(graphs, chatId);
    if (graphs.isRunning(chatId) && mode() !== PermissionMode.EverythingYes)
      throw new ToolError(
        "The plan is running, and the task would start without the user's approval. Ask the user to stop the plan first.",
      );
    return {
      // A plan that has begun will run this task too, so the user has to approve it.
      consent: plan.hasBegun ? consentToWords(spellTasks(readNewTasks([input], plan.tasks))) : undefined,
      run: () => {
        // Compares the objects themselves: a plan made in the meantime is another object, even if
        // its tasks are the same.
        if (graphs.plans.get(chatId) !== plan)
          throw new ToolError("The chat has another plan by now. Look at it with InspectDAGTask.");
        if (plan.hasEnded)
          throw new ToolError(
            "The plan has ended, so the task would never run. Make a new one with CreatePlan.",
          );
        // Reads the input again, since the plan may have gained tasks after `prepare`. If another
        // call has added "login" by then, a second "login" is refused here.
        const tasks = plan.add(readNewTasks([input], plan.tasks));
        graphs.teller(page, chatId)("dag:tasks-ready", { tasks });
        return { raw: `Task "${tasks[0].id}" is in the plan. The system runs it; don't do it yourself.` };
      },
    };
  },
});

/**
 * Works on tasks that have neither ended nor a child chat. All checks come before the taking back,
 * so a refused call changes nothing.
 */
const skipTask = (graphs: Graphs): Tool => ({
  name: "SkipTask",
  description: "Leaves out a task that nobody works on; the tasks that depend on it go ahead.",
  parameters: {
    type: "object",
    properties: { taskId: { type: "string" }, reason: { type: "string" } },
    required: ["taskId", "reason"],
  },
  prepare: ({ taskId, reason }, { chatId, page }) => ({
    run: async () => {
      const plan = planOf(graphs, chatId);
      const task = taskOf(plan, taskId);
      if (isTerminalDagStatus(task.status)) throw new ToolError(`"${taskId}" has ended already.`);
      if (graphs.childrenOf(chatId, taskId).length)
        throw new ToolError(
          `Work on "${taskId}" has begun. If it waits for a decision, use ResolveDAGTask; else the user must stop the plan first.`,
        );
      // Taken back before the task is marked, so an error here leaves the task unskipped and the
      // call can be repeated.
      const takenBack = await takeBack(graphs, [task], "it");
      plan.skip(task, reason, graphs.teller(page, chatId));
      return { raw: `Task "${taskId}" is skipped.${takenBack}` };
    },
  }),
});

const STOPPED =
  'The plan is stopped, so tasks in human_review aren\'t marked. ResolveDAGTask changes any open task and then resumes the plan, as does the user with "Resume Execution".';

/**
 * Changes nothing. For one task it gives the brief for the waiting decision if there is one, else
 * the task's line and description; for no id, one line for each task.
 */
const inspectDagTask = (graphs: Graphs): Tool => ({
  name: "InspectDAGTask",
  description: "Tells where a task of the plan stands and why it's stuck. Without an id it lists all tasks.",
  parameters: { type: "object", properties: { taskId: { type: "string" } } },
  readsOnly: true,
  prepare: ({ taskId }, { chatId }) => ({
    run: () => {
      const plan = planOf(graphs, chatId);
      const line = ({ id, title, status, dependencies, failReason, skipReason }: PlannedTask) => {
        const isBegun = status === "ready" && graphs.childrenOf(chatId, id).length > 0;
        // The first that fits wins: a brief means that a decision is awaited, whatever the status
        // says. A "ready" task with a child chat shows as "begun", which tells the model that
        // SkipTask would refuse it.
        const state = plan.briefOf(id) ? "human_review" : isBegun ? "begun" : status;
        const after = dependencies.length ? ` (after ${dependencies.join(", ")})` : "";
        // A task that was split counts as failed, so the state alone would mislead.
        const why = status === "failed" ? failReason : status === "skipped" ? skipReason : undefined;
        // For example, a task "login" that waits for "db" and has a child chat gives "login
        // [begun] Login page (after db)".
        return `${id} [${state}] ${title}${after}${why ? `: ${why}` : ""}`;
      };
      const stopped = graphs.isStopped(chatId) && STOPPED;
      const about = (task: PlannedTask) => plan.briefOf(task.id) ?? `${line(task)}\n\n${task.description}`;
      const answer = taskId ? about(taskOf(plan, taskId)) : [...plan.tasks.values()].map(line).join("\n");
      // `stopped` is false unless the plan is stopped, and the filter then drops it, so no empty
      // paragraph is left at the end.
      return { raw: [answer, stopped].filter(Boolean).join("\n\n") };
    },
  }),
});
