import type { DagHumanAction, PermissionInfo } from "../../../contract";
import { type Tool, ToolError, type ToolInput } from "../../agent/tools/tool";
import type { Graphs } from "../graphs";
import { consentToWords, spellTasks } from "./consentToWords";
import { planOf } from "./planning";
import { DRAFT, readDraft, readDrafts, requiredText } from "./readTasks";

const NEWS_MS = 10_000;

export const resolveDagTask = (graphs: Graphs): Tool => ({
  name: "ResolveDAGTask",
  description:
    "Carries out what the user decided about a task in human_review. retry runs it again as it is; to add hints, edit its text.",
  notes: `## When a task of a task graph needs input

A task that stands in \`human_review\` waits for a decision. Handle one task at a time:

1. Look at it with \`InspectDAGTask\` if you don't know yet why it is stuck.
2. Ask one question with \`AskUserQuestion\`. Offer what fits of: try again, edit the task, split it, add a task that has to come first, skip it. Draft the wording yourself and put it into the options, so that the user only has to choose.
3. Carry the answer out with \`ResolveDAGTask\` in the same turn. One task for each call.

Don't work on the task yourself while the graph holds it.`,
  parameters: {
    type: "object",
    properties: {
      taskId: { type: "string" },
      action: {
        type: "string",
        enum: ["retry", "edit", "split", "add-prerequisite", "add_prerequisite", "skip"],
      },
      newDescription: { type: "string", description: "For edit" },
      subtasks: { type: "array", items: DRAFT, description: "For split; they run one after another" },
      newTask: { ...DRAFT, description: "For add-prerequisite" },
    },
    required: ["taskId", "action"],
  },
  prepare(input, { chatId, page, signal }) {
    const { taskId } = input;
    const plan = planOf(graphs, chatId);
    const waitingReason = () => {
      const reason = plan.reasonOf(taskId);
      if (reason !== undefined) return reason;
      throw new ToolError(
        `"${taskId}" isn't in human_review in a running plan. InspectDAGTask lists the tasks.`,
      );
    };
    waitingReason();
    const action = readAction(input);
    return {
      consent: consentFor(action),
      run: async () => {
        const before = waitingReason();
        const patience = new AbortController();
        const timer = setTimeout(() => patience.abort(), NEWS_MS);
        const news = plan.reasonChanged(taskId, AbortSignal.any([signal, patience.signal]));
        graphs.teller(page, chatId)("dag:human-action", { taskId, action });
        await news;
        clearTimeout(timer);
        const after = plan.reasonOf(taskId);
        if (after === undefined) {
          if (action.type === "edit") plan.reword(taskId, action.newDescription);
          return { raw: `Applied: ${action.type} for "${taskId}".` };
        }
        if (after === before)
          return {
            raw: "The decision was handed over but isn't applied yet. Look again with InspectDAGTask.",
          };
        throw new ToolError(`It was refused: ${after}`);
      },
    };
  },
});

function readAction({ action, newDescription, subtasks, newTask }: ToolInput): DagHumanAction {
  if (action === "retry" || action === "skip") return { type: action };
  if (action === "edit")
    return { type: action, newDescription: requiredText(newDescription, '"newDescription"') };
  if (action === "split") return { type: action, subtasks: readDrafts(subtasks, "subtasks") };
  return { type: "add_prerequisite", newTask: readDraft(newTask, '"newTask"') };
}

function consentFor(action: DagHumanAction): PermissionInfo | undefined {
  if (action.type === "retry" || action.type === "skip") return undefined;
  return consentToWords(
    action.type === "edit"
      ? action.newDescription
      : spellTasks(action.type === "split" ? action.subtasks : [action.newTask]),
  );
}
