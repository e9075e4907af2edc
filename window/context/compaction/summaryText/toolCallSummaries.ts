import { baseToolName } from "../../../../contract";
import { isFileWriteToolName, touchedPathsOfWriteTools } from "../../tools/touchedPaths";

/** Describes tool calls that a summary replaces. */

const LONGEST_ARGUMENT = 512;

export function summarizeToolInput(name: string, args: unknown): string {
  if (isFileWriteToolName(name)) {
    const paths = touchedPathsOfWriteTools(name, args).map(({ path }) => path);
    return `[${name}${paths.length > 0 ? ` file_path=${paths.join(", ")}` : ""} body omitted]`;
  }
  try {
    const text = JSON.stringify(args, (_key, value: unknown) =>
      typeof value === "string" && value.length > LONGEST_ARGUMENT ? "[omitted]" : value,
    );
    return text ?? "{}";
  } catch {
    return "{}";
  }
}

/**
 * Describes a call in one line. If the result repeats the tool's name and arguments, they are removed from
 * it.
 */
export function describeCallAndResult(name: string, args: string, result: string): string {
  const named = `[${baseToolName(name)}: ${args}`;
  const rest = args && result.startsWith(named) ? result.indexOf(" — ", named.length) : -1;
  return `- ${name}${args && `(${args})`} → ${rest < 0 ? result : `[${result.slice(rest + 3)}`}`;
}
