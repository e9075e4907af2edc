/*
 * Reduces the arguments of a tool call to a short label that can stand for the call. The tool's
 * base name decides which fields are read, and the helpers join paths, collect questions and cut
 * long texts. Arguments that aren't a record count as empty, so the label then falls back to a
 * fixed word or an empty text.
 */
import { isRecord } from "../records";
import { baseToolName } from "./toolNames";

/**
 * The ellipsis counts towards `most`: with 100, a text of 150 characters keeps at most its first
 * 99.
 */
export function truncateWithEllipsis(text: string, most: number): string {
  return text.length <= most ? text : `${text.slice(0, most - 1).trimEnd()}…`;
}

export function toolPathLabel(args: unknown): string {
  const { path, file_path } = isRecord(args) ? args : {};
  const named = path ?? file_path;
  return Array.isArray(named) ? named.join(", ") : String(named ?? "unknown");
}

/** The texts of the questions in a call's arguments, or nothing if there are none. */
export function questionsIn({ questions }: Record<string, unknown>): string | undefined {
  if (!Array.isArray(questions)) return undefined;
  const texts = questions.filter(isRecord).map(({ question }) => question);
  return texts.filter((text) => typeof text === "string").join(" ") || undefined;
}

/** Describes the arguments of a call in one line. */
export function summarizeToolArgs(name: unknown, args: unknown): string {
  const given = isRecord(args) ? args : {};
  // Takes the first field that is neither undefined nor null, so the order of the names matters.
  // An empty string or 0 counts as given.
  const first = (...fields: string[]) =>
    String(
      fields.map((field) => given[field]).find((value) => value !== undefined && value !== null) ?? "unknown",
    );
  switch (baseToolName(name)) {
    case "Write":
    case "Edit":
    case "NotebookEdit": {
      // An empty `new_string` is still found first, and the label then names only the target.
      const text = [given.new_string, given.content].find((value) => typeof value === "string") as
        | string
        | undefined;
      const target = first("path", "file_path", "filepath", "target_notebook");
      return text ? `${target} (${text.length} chars)` : target;
    }
    case "Read":
    case "ReadFile":
    case "read_file":
    case "ReadRange":
    case "read_range":
      return toolPathLabel(given);
    case "Bash":
    case "Terminal":
      return truncateWithEllipsis(first("command", "cmd"), 100);
    case "Grep":
      return truncateWithEllipsis(`${first("pattern")}${given.path ? ` @ ${given.path}` : ""}`, 140);
    case "Glob":
      return truncateWithEllipsis(first("glob_pattern", "pattern"), 140);
    case "WebFetch":
      return truncateWithEllipsis(first("url"), 140);
    case "CheckTaskOutput":
    case "WaitForTask":
    case "StopTask":
      return first("task_id", "taskId");
    case "invoke_skill":
      return first("name");
    case "AskUserQuestion":
      return truncateWithEllipsis(questionsIn(given) ?? "", 140);
    default: {
      // Unlisted tools show their first string that isn't blank, in the order of the arguments'
      // fields.
      const text = Object.values(given).find((value) => typeof value === "string" && value.trim());
      return text ? truncateWithEllipsis((text as string).trim(), 140) : "completed";
    }
  }
}
