/**
 * An agent plans tasks by calling tools. This reads the tasks from the arguments of such a call. It also checks them,
 * since the usual check of a tool's arguments doesn't look inside lists and objects.
 */

import { isRecord, type NewDagTask, type TaskDraft } from "../../../contract";
import { type ArgumentSchema, type ArgumentType, ToolError } from "../../agent/tools/tool";

export const TEXTS: ArgumentType = { type: "array", items: { type: "string" } };

export const DRAFT: ArgumentSchema = {
  type: "object",
  properties: {
    title: { type: "string" },
    description: {
      type: "string",
      description: "Complete by itself: what to build, where, and how it behaves",
    },
  },
  required: ["title", "description"],
};

export const TASK: ArgumentSchema = {
  type: "object",
  properties: {
    id: { type: "string", description: "Short; letters, digits, - and _" },
    ...DRAFT.properties,
    dependencies: { ...TEXTS, description: "Ids of the tasks that must be done first" },
  },
  required: ["id", "title", "description"],
};

export const textsOf = (value: unknown): string[] => [value ?? []].flat().map(String);

export function requiredText(value: unknown, what: string): string {
  if (typeof value !== "string" || !value.trim()) throw new ToolError(`${what} is missing or empty.`);
  return value.trim();
}

export function readDraft(value: unknown, what: string): TaskDraft {
  const { title, description } = isRecord(value) ? value : ({} as Record<string, unknown>);
  return {
    title: requiredText(title, `The title of ${what}`),
    description: requiredText(description, `The description of ${what}`),
  };
}

export function readDrafts(value: unknown, name: string): TaskDraft[] {
  if (!Array.isArray(value) || !value.length) throw new ToolError(`"${name}" must list at least one task.`);
  return value.map((draft, index) => readDraft(draft, `task ${index + 1} in "${name}"`));
}

/** A task's id becomes a folder's name, so it has only characters that every disk accepts. */
const ID = /^[A-Za-z0-9][A-Za-z0-9_-]{0,63}$/;
/**
 * Finds ids such as "login-split-1". Only Vantre's window gives such ids: when it splits a task into parts, or adds a
 * task that must be done first.
 */
const SUBTASK_ID = /-(split|prereq)-\d+$/;

/**
 * Reads the tasks that an agent wants to add to a plan. `present` are the tasks that the plan already has. Throws an
 * error if one of the new tasks could never run.
 */
export function readNewTasks(values: unknown[], present: ReadonlyMap<string, NewDagTask>): NewDagTask[] {
  if (!values.length) throw new ToolError("A plan needs at least one task.");
  const all = new Map(present);
  const tasks = values.map((value, index) => {
    const { id: given, dependencies } = isRecord(value) ? value : ({} as Record<string, unknown>);
    const id = requiredText(typeof given === "number" ? String(given) : given, `The id of task ${index + 1}`);
    if (!ID.test(id) || SUBTASK_ID.test(id))
      throw new ToolError(
        `"${id}" can't be an id. Use at most 64 letters, digits, "-" and "_", begin with a letter or digit, and don't end in "-split-" or "-prereq-" and a number.`,
      );
    // Each id becomes a folder's name. On many disks, "a" and "A" are the same folder.
    if ([...all.keys()].some((other) => other.toLowerCase() === id.toLowerCase()))
      throw new ToolError(`Two tasks have the id "${id}". Upper and lower case are the same in it.`);
    const task = {
      id,
      ...readDraft(value, `task "${id}"`),
      dependencies: [...new Set(textsOf(dependencies))],
    };
    all.set(id, task);
    return task;
  });
  for (const { id, dependencies } of tasks) checkDependencies(id, dependencies, all);
  return tasks;
}

export function checkDependencies(
  id: string,
  dependencies: string[],
  tasks: ReadonlyMap<string, NewDagTask>,
): void {
  const unknown = dependencies.find((other) => !tasks.has(other));
  if (unknown !== undefined)
    throw new ToolError(
      `"${id}" depends on "${unknown}", which isn't in the plan. It has: ${[...tasks.keys()].join(", ")}.`,
    );
  const seen = new Set<string>();
  const walk = (path: string[], next: string[]): void => {
    for (const other of next) {
      if (other === id) throw new ToolError(`These tasks wait for each other: ${[...path, id].join(" → ")}.`);
      if (seen.has(other)) continue;
      seen.add(other);
      walk([...path, other], tasks.get(other)?.dependencies ?? []);
    }
  };
  walk([id], dependencies);
}
