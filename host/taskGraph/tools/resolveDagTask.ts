/*
 * Carries out the user's decision about a task that waits for one, or about an open task of a
 * stopped plan. The arguments and the task's state are checked first, and the user is asked to
 * consent to the words that will be carried out. Then a stopped plan is resumed, and the decision
 * is sent to the page. The page answers through the plan: the task's reason for waiting goes away,
 * changes or stays, and this tells whether the decision was applied, refused or is still open.
 */
import {
  type DagHumanAction,
  isTerminalDagStatus,
  type PermissionInfo,
  type PlannedTask,
  type TaskDraft,
} from "../../../contract";
import { type Tool, ToolError, type ToolInput } from "../../agent/tools/tool";
import type { Graphs } from "../graphs";
import type { Plan } from "../plan";
import { consentToWords, spellTasks } from "./consentToWords";
import { planOf } from "./planning";
import { DRAFT, readDraft, readDrafts, requiredText } from "./readTasks";

/**
 * The longest wait for one piece of news. A call that also resumes the plan waits twice, so up to
 * 20 seconds.
 */
const NEWS_MS = 10_000;
/** After these decisions, the task is carried out with its present words. */
const KEEPS_TASK = new Set<DagHumanAction["type"]>(["retry", "add_prerequisite"]);

export const resolveDagTask = (graphs: Graphs): Tool => ({
  name: "ResolveDAGTask",
  description:
    "Carries out what the user decided about a task in human_review, or about any open task of a stopped plan. retry runs it again as it is; to add hints, edit its text.",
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
    const action = readAction(input);
    // Serves as check and as source: called in `prepare`, it refuses a task that doesn't wait;
    // called in `run`, it gives the reason to compare with later.
    const waitingReason = () => {
      const reason = planOf(graphs, chatId).reasonOf(taskId);
      if (reason !== undefined) return reason;
      throw new ToolError(`"${taskId}" isn't in human_review. InspectDAGTask lists the tasks.`);
    };
    const isOpen = ({ status }: PlannedTask) => !isTerminalDagStatus(status);
    // All open tasks if the plan is stopped, else none. Resuming sets all of them going, not just
    // the one decided about, so the consent has to cover them.
    const left = graphs.isStopped(chatId) ? [...planOf(graphs, chatId).tasks.values()].filter(isOpen) : [];
    // An open task of a stopped plan needs no reason for waiting yet. In any other case it must
    // have one, or the call fails before the user is asked.
    if (!left.some(({ id }) => id === taskId)) waitingReason();
    const tell = graphs.teller(page, chatId);
    // With "a" and "b" open in a stopped plan, a retry of "a" shows the texts of both. An edit of
    // "a" shows its new text and that of "b", since the old text of "a" won't be used.
    return {
      consent: consentFor(
        action,
        KEEPS_TASK.has(action.type) ? left : left.filter(({ id }) => id !== taskId),
      ),
      run: async () => {
        // Asked again, since the plan may have been resumed while the user was deciding. Resuming
        // comes first because the decision below needs a task that waits with a reason.
        if (left.length && graphs.isStopped(chatId))
          await newsAfter(planOf(graphs, chatId), taskId, signal, () => tell("dag:resume-plan", { taskId }));
        // Throws if the task still has no reason after the resuming, so no decision is sent for
        // it.
        const before = waitingReason();
        const plan = planOf(graphs, chatId);
        // The agent that begins anew adds its report to these words.
        if (action.type === "edit") plan.reword(taskId, action.newDescription);
        await newsAfter(plan, taskId, signal, () => tell("dag:human-action", { taskId, action }));
        // No reason any more means applied, the same reason means that no answer came in time, and
        // a new reason is the refusal itself.
        const after = plan.reasonOf(taskId);
        if (after === undefined) {
          const { skipReason } = plan.tasks.get(taskId) ?? {};
          const why = action.type === "skip" && skipReason ? ` ${skipReason}` : "";
          return { raw: `Applied: ${action.type} for "${taskId}".${why}` };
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

/** Calls `act`, and waits for a while until the task's reason for waiting changes. */
async function newsAfter(plan: Plan, taskId: string, signal: AbortSignal, act: () => void): Promise<void> {
  const patience = new AbortController();
  const timer = setTimeout(() => patience.abort(), NEWS_MS);
  // Listens before `act` is called: if `act` changed the reason at once, a later listener would
  // miss it and wait in vain. The wait is tied to both the call's own signal and the time limit.
  const news = plan.reasonChanged(taskId, AbortSignal.any([signal, patience.signal]));
  act();
  await news;
  clearTimeout(timer);
}

/**
 * Turns loose arguments into a checked decision and throws if the text that it needs is missing.
 * Both spellings of add-prerequisite reach the last line and leave with the underscore, the form
 * that `KEEPS_TASK` and the page get.
 */
function readAction({ action, newDescription, subtasks, newTask }: ToolInput): DagHumanAction {
  if (action === "retry" || action === "skip") return { type: action };
  if (action === "edit")
    return { type: action, newDescription: requiredText(newDescription, '"newDescription"') };
  if (action === "split") return { type: action, subtasks: readDrafts(subtasks, "subtasks") };
  return { type: "add_prerequisite", newTask: readDraft(newTask, '"newTask"') };
}

/**
 * The user approves new words. If the decision resumes a stopped plan, they approve all that is left of it, since they
 * may have stopped it themselves.
 */
function consentFor(action: DagHumanAction, left: TaskDraft[]): PermissionInfo | undefined {
  // Empty parts are dropped. If no words remain, there is nothing new to approve, and the call has
  // no consent to ask for.
  const words = [wordsOf(action), spellTasks(left)].filter(Boolean).join("\n\n");
  return words ? consentToWords(words) : undefined;
}

/**
 * Retry and skip give an empty text, since they bring no new words for an agent.
 */
function wordsOf(action: DagHumanAction): string {
  if (action.type === "edit") return action.newDescription;
  if (action.type === "split") return spellTasks(action.subtasks);
  return action.type === "add_prerequisite" ? spellTasks([action.newTask]) : "";
}
