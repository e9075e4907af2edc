/*
 * Renders a plan as text for the model. `buildTaskContextPrefix` puts a list of all tasks and a
 * compact block for the current one between tags, and `buildAutoContinuationMessage` gives the
 * instruction that follows it. `detailsOf` flattens a task's nested fields for both renderings.
 * Optional fields that are empty leave no line behind.
 */
import type { ApprovedPlan, PlanTask } from "../../../chat";

/** Texts that describe a plan to the model that carries it out. */

interface Noted {
  notes?: string;
}
/**
 * The added fields are all optional, so a plain `PlanTask` can be passed wherever this type is
 * expected.
 */
interface DetailedTask extends PlanTask {
  type?: string;
  dependencies?: string[];
  files_to_modify?: (string | ({ path: string; action?: string } & Noted))[];
  technical_approach?: string[];
  assertions?: string[];
  test_type?: string;
  priority?: string;
  setup?: string;
  teardown?: string;
  integration_points?: ({ name: string; kind: string } & Noted)[];
  edge_cases_and_error_handling?: Record<string, string>;
}

/**
 * A status without an entry, such as pending, is shown with the pending mark in `describeTask`.
 */
const STATUS_MARKS: Record<string, string> = {
  completed: "[✅ completed]",
  in_progress: "[🔄 in_progress]",
  skipped: "[⊘ skipped]",
};

/**
 * Joins the parts that exist: "a.ts", "edit" and "add guard" give "a.ts (edit - add guard)", and
 * without a kind the result is "a.ts (add guard)".
 */
const withNotes = (name: string, kind: string | undefined, notes: string | undefined): string =>
  `${name} (${[kind, notes].filter(Boolean).join(" - ")})`;

/**
 * A file may be a bare path or an object. `files` keeps the action and notes for the task list,
 * while `paths` holds just the path for the current task's block.
 */
function detailsOf(task: DetailedTask) {
  const { files_to_modify = [], integration_points = [], edge_cases_and_error_handling = {} } = task;
  return {
    files: files_to_modify.map((file) =>
      typeof file === "string" ? file : withNotes(file.path, file.action, file.notes),
    ),
    paths: files_to_modify.map((file) => (typeof file === "string" ? file : file.path)),
    integrations: integration_points.map(({ name, kind, notes }) => withNotes(name, kind, notes)),
    edgeCases: Object.entries(edge_cases_and_error_handling).map(
      ([edge, handling]) => `${edge}: ${handling}`,
    ),
  };
}

function buildTaskListStatus({ tasks, currentTaskIndex }: ApprovedPlan): string {
  if (tasks.length === 0) return "No tasks available.";
  // Only a null or undefined index leads to the search by status, so index 0 counts as set. If the
  // search finds nothing, it gives -1 and no task is marked as current.
  const current = currentTaskIndex ?? tasks.findIndex(({ status }) => status === "in_progress");
  return tasks.map((task, index) => describeTask(task, index, index === current)).join("\n\n");
}

function describeTask(task: DetailedTask, index: number, isCurrent: boolean): string {
  const { files, integrations, edgeCases } = detailsOf(task);
  // Both helpers return arrays that are spread into the lines below, so an absent field adds no
  // element and therefore no blank line.
  const list = (title: string, items: string[] = []) =>
    items.length > 0 ? [`- **${title}:**`, ...items.map((item) => `  - ${item}`)] : [];
  const field = (title: string, value: string | undefined) => (value ? [`- **${title}:** ${value}`] : []);
  // Headings count from 1, so the task at index 0 is "Task 1", while the comparison with the
  // current index counts from 0.
  return [
    `### Task ${index + 1}: ${task.title} (${task.id})${isCurrent ? " ← CURRENT" : ""}`,
    `- **Status:** ${STATUS_MARKS[task.status] ?? "[⏳ pending]"}`,
    ...field("Type", task.type),
    ...field("Dependencies", task.dependencies?.join(", ")),
    ...list("Files to modify", files),
    ...list("Technical approach", task.technical_approach),
    ...list("Assertions", task.assertions),
    ...field("Test type", task.test_type),
    ...field("Priority", task.priority),
    ...field("Setup", task.setup),
    ...field("Teardown", task.teardown),
    ...list("Integration points", integrations),
    ...list("Edge cases", edgeCases),
  ].join("\n");
}

export function buildTaskContextPrefix(plan: ApprovedPlan, task: DetailedTask): string {
  const { paths, integrations, edgeCases } = detailsOf(task);
  // The default joint suits ids and paths. Approaches, integration points and edge cases are
  // phrases that can hold commas themselves, so they are joined with "; ".
  const field = (title: string, items: string[] = [], joint = ", ") =>
    items.length > 0 ? [`${title}: ${items.join(joint)}`] : [];
  // The last element is a line break, so after joining, two line breaks follow the closing tag and
  // leave a blank line before the text that `CodingAgent` appends.
  return [
    "<TASK_STATUS>",
    "<PHASE>coding</PHASE>",
    "<IMPLEMENTATION_TASK_LIST>",
    buildTaskListStatus(plan),
    "</IMPLEMENTATION_TASK_LIST>",
    "",
    "<CURRENT_TASK>",
    `Task: ${task.title} (${task.id})`,
    `Status: ${task.status}`,
    ...field("Type", task.type ? [task.type] : []),
    ...field("Dependencies", task.dependencies),
    ...field("Files", paths),
    ...field("Approach", task.technical_approach, "; "),
    ...field("Integration Points", integrations, "; "),
    ...field("Edge Cases", edgeCases, "; "),
    "</CURRENT_TASK>",
    "</TASK_STATUS>",
    "\n",
  ].join("\n");
}

/** The text that replaces the user's message when the agent continues by itself. */
export function buildAutoContinuationMessage({ tasks }: ApprovedPlan): string {
  // An empty plan has no statuses to refer to, so the model is pointed to the conversation alone.
  // Otherwise the text depends on whether a task is in progress or one must first be set to it.
  if (tasks.length === 0) return "Continue with the implementation based on the conversation history.";
  return tasks.some(({ status }) => status === "in_progress")
    ? "Review the conversation history above. If the current in-progress task was completed, proceed to the next pending task. Otherwise, continue implementing the current task."
    : "Review the conversation history above. Mark any completed tasks as completed, then set the next pending task to in-progress and begin implementation.";
}
