/*
 * Turns the model's arguments into a typed verdict on one task and sends it as an event. Preparing
 * reads and checks the arguments, so a malformed verdict is refused before the plan is touched.
 * Running then rewords the task if the verdict asks for it, sends the event and ends the agent's
 * run. The id of the judged task comes from the reporter's child and not from the model, so an
 * agent can't name another task.
 */
import type { RevisionVerdict } from "../../../contract";
import type { Tool, ToolInput } from "../../agent/tools/tool";
import { checkDependencies, DRAFT, readDraft, readDrafts, requiredText, TEXTS, textsOf } from "./readTasks";
import { type Reporter, reminderOf, tellerOf } from "./reports";

/**
 * The schema itself requires just the type and the reason. These descriptions tell the model which
 * field goes with which verdict, and readVerdict enforces it.
 */
const forType = (type: string) => ({ type: "string" as const, description: `For ${type}` });

/**
 * If no model can make the tests of a task pass, a revision agent finds out why. With this tool it decides what becomes
 * of the task.
 */
export const submitRevisionVerdict = (reporter: Reporter): Tool => ({
  name: "SubmitRevisionVerdict",
  description:
    "Says what becomes of the task, and ends your work. fix_tests: the tests were wrong; edit them yourself first, then submit. retry: the tests are right, and hints would help. update_task: the description is wrong, and the tests are written anew. split_task: it's too large. add_prerequisite: something must be built first. plan_issue: the plan is wrong. escalate_to_human: only the user can decide.",
  parameters: {
    type: "object",
    properties: {
      type: {
        type: "string",
        enum: [
          "fix_tests",
          "retry",
          "update_task",
          "split_task",
          "add_prerequisite",
          "plan_issue",
          "escalate_to_human",
        ],
      },
      reason: { type: "string" },
      hints: forType("retry"),
      newDescription: forType("update_task"),
      newTasks: { type: "array", items: DRAFT, description: "For split_task; they run one after another" },
      newTask: {
        ...DRAFT,
        properties: { ...DRAFT.properties, deps: { ...TEXTS, description: "Ids of tasks that it needs" } },
        description: "For add_prerequisite",
      },
      issue: forType("plan_issue"),
      suggestedChanges: forType("plan_issue"),
      diagnosis: forType("escalate_to_human"),
      whatHumanShouldLookAt: forType("escalate_to_human"),
    },
    required: ["type", "reason"],
  },
  reminder: reminderOf(reporter, "SubmitRevisionVerdict"),
  prepare(input, context) {
    const verdict = readVerdict(input, reporter);
    return {
      run: () => {
        // The description is changed before the event goes out, so the plan isn't behind the
        // verdict that it announces.
        if (verdict.type === "update_task") reporter.plan.reword(verdict.taskId, verdict.newDescription);
        tellerOf(reporter, context)("dag:revision-verdict", { verdict });
        // This comes after the event. If sending throws, the chat doesn't count as having
        // reported.
        reporter.plan.reported.add(context.chatId);
        return { raw: "Submitted.", endsRun: true };
      },
    };
  },
});

function readVerdict(input: ToolInput, { plan, child: { taskId } }: Reporter): RevisionVerdict {
  const type: RevisionVerdict["type"] = input.type;
  const text = (name: string) => requiredText(input[name], `"${name}"`);
  const base = { taskId, reason: text("reason") };
  switch (type) {
    case "fix_tests":
      return { ...base, type };
    case "retry":
      // Hints are passed on without requiredText, so a retry without any is accepted.
      return { ...base, type, hints: input.hints };
    case "update_task":
      return { ...base, type, newDescription: text("newDescription") };
    case "split_task":
      return { ...base, type, newTasks: readDrafts(input.newTasks, "newTasks") };
    case "add_prerequisite": {
      // The ids in deps replace a field of that name in the draft. Suppose that b needs a, and the
      // verdict on a adds a prerequisite with deps ["b"]. Then a would wait for the new task, the
      // new task for b, and b for a, so the check throws and names a → b → a.
      const newTask = { ...readDraft(input.newTask, '"newTask"'), deps: textsOf(input.newTask.deps) };
      // The task will wait for its new prerequisite, so the prerequisite mustn't depend on the task.
      checkDependencies(taskId, newTask.deps, plan.tasks);
      return { ...base, type, dependentTaskId: taskId, newTask };
    }
    case "plan_issue":
      return { ...base, type, issue: text("issue"), suggestedChanges: text("suggestedChanges") };
    case "escalate_to_human":
      return {
        ...base,
        type,
        diagnosis: text("diagnosis"),
        whatHumanShouldLookAt: text("whatHumanShouldLookAt"),
      };
  }
}
