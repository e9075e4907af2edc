/*
 * Reduces a tool call's name and arguments to one line of text, and lists the paths if a call
 * gives its files as a list. The cases are tested in order and the first match wins: file tools,
 * tools with their own keys, to-do lists, task ids, then a search through common arguments.
 * Translations and the task registry are read at the moment of the call, so the arguments alone
 * don't fix the result.
 */
import { baseToolName, isRecord, parseJson } from "../../../contract";
import { i18n } from "../../i18n";
import { useTaskRegistryStore } from "../../notices";
import { parseJsonObject } from "./parseJsonObject";

type Arguments = Record<string, unknown>;

/** The first of these arguments that is a text or a list. A list is given as its number of items. */
function firstStringArgument(given: Arguments, ...keys: string[]): string | undefined {
  // The order of the keys decides, not that of the arguments. An empty string is returned as a
  // match, whereas an empty list is passed over.
  for (const key of keys) {
    const value = given[key];
    if (typeof value === "string") return value;
    if (Array.isArray(value) && value.length > 0) return `${value.length} item${value.length > 1 ? "s" : ""}`;
  }
  return undefined;
}

const textsOf = (list: unknown[]): string[] =>
  list.filter((value): value is string => typeof value === "string");

/** The files in a call's arguments, if they are given as a list. */
export function toolPathArguments(given: Arguments): string[] | undefined {
  // Two operations on the same file give two entries, so the length counts operations rather than
  // distinct files.
  if (Array.isArray(given.operations))
    return textsOf(
      given.operations
        .filter(isRecord)
        .map((operation) => operation.file_path ?? operation.filepath ?? operation.path),
    );
  if (Array.isArray(given.files)) return textsOf(given.files);
  for (const key of ["file_path", "filepath", "path"]) {
    const value = given[key];
    // A list can also arrive as JSON text: '["x.ts"]' gives one path. A plain path stays a string
    // and isn't returned here; summarizeFiles picks it up afterwards.
    const list = typeof value === "string" && value.trim().startsWith("[") ? parseJson(value) : value;
    if (Array.isArray(list)) return textsOf(list);
  }
  return undefined;
}

const FILE_TOOLS = ["read", "readfile", "read_file", "edit", "write", "file_editing"];
export const isFileTool = (displayName: string): boolean => FILE_TOOLS.includes(displayName.toLowerCase());
export const isReadDisplayName = (displayName: string): boolean =>
  ["read", "readfile", "read_file"].includes(displayName.toLowerCase());

const SUMMARY_ARGUMENTS: Readonly<Record<string, string[]>> = {
  bash: ["description", "command", "cmd"],
  safe_bash: ["description", "command", "cmd"],
  grep: ["pattern", "query"],
  project_grep: ["pattern", "query"],
  search: ["pattern", "query"],
  glob: ["pattern", "glob"],
  find_files: ["pattern", "glob"],
  task: ["description", "prompt"],
  agent: ["description", "prompt"],
  websearch: ["query", "q"],
  web_search: ["query", "q"],
  webfetch: ["url"],
  web_fetch: ["url"],
};
const OTHER_ARGUMENTS = ["file_path", "path", "pattern", "query", "command", "description", "url", "title"];
const LONGEST_OTHER = 60;

/** The subject of a call in one line. */
export function summarizeToolCall(toolName: string, input: unknown): string {
  const written = typeof input === "string" ? input : JSON.stringify(input ?? {});
  const parsed = parseJsonObject(written);
  const given = parsed ?? {};
  // Input that isn't a JSON object serves as its own fallback. The view model passes the tool's
  // name if there are no arguments, and readToolCallFacts blanks a summary that equals that name.
  const text = parsed ? plainValues(parsed) : written;
  const tool = baseToolName(toolName).toLowerCase();
  if (FILE_TOOLS.includes(tool)) return summarizeFiles(given);
  if (tool === "commit") return typeof given.message === "string" ? `"${given.message}"` : text;
  if (tool === "push") return i18n.t("chat:toolCall.push.toRemote");
  // A plain lookup would find an inherited property for a tool called "__proto__", which isn't a
  // list of keys.
  if (Object.hasOwn(SUMMARY_ARGUMENTS, tool))
    return firstStringArgument(given, ...SUMMARY_ARGUMENTS[tool]) ?? text;
  if (tool === "browseract")
    return [given.action, given.text ?? given.key].filter((part) => typeof part === "string").join(" ");
  if (Array.isArray(given.todos))
    return summarizeTodos(given.todos.map((todo) => (isRecord(todo) ? todo : {})));
  const { task_id: taskId } = given;
  // The store is read once without a subscription, so a renamed task doesn't update the summary by
  // itself.
  if (typeof taskId === "string") return useTaskRegistryStore.getState().getTask(taskId)?.name ?? taskId;
  const summary = firstStringArgument(given, ...OTHER_ARGUMENTS) ?? text;
  // Arguments with only nested values, such as { patch: { title: "Login" } }, leave no text, so
  // the tool's name stands in.
  if (!summary || summary === "null") return toolName;
  // Only this last case shortens: 75 characters become the first 60 and three dots.
  return summary.length > LONGEST_OTHER ? `${summary.slice(0, LONGEST_OTHER)}...` : summary;
}

/** The texts and numbers among the arguments, since a person can't read JSON. */
const plainValues = (given: Arguments): string =>
  Object.values(given)
    .filter((value) => typeof value === "string" || typeof value === "number")
    .join(" · ");

/** The progress of a to-do list, and its current task. */
function summarizeTodos(todos: Arguments[]): string {
  const done = todos.filter(({ status }) => status === "completed").length;
  const current = todos.find(({ status }) => status === "in_progress")?.content;
  return `${done}/${todos.length}${typeof current === "string" ? ` · ${current}` : ""}`;
}

function summarizeFiles(given: Arguments): string {
  const paths = toolPathArguments(given);
  if (paths?.length === 1) return paths[0];
  // An empty list ends up here too and is counted as 0 files.
  if (paths) return i18n.t("chat:toolCall.fileCount", { count: paths.length });
  const path = firstStringArgument(given, "file_path", "filepath", "path") ?? "";
  return path.replace(/^"+|"+$/g, "");
}
