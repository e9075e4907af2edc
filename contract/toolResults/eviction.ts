/*
 * Decides which tool results can be dropped from a conversation, and writes the bracketed line
 * that takes their place. The check and the builders are separate: no builder asks whether the
 * result may go, so a caller has to call `isEvictableToolResult` itself. A stub names the tool,
 * its main argument and the omitted size, and often how to get the content back.
 * `buildEvictionStubIfShorter` wraps the general builder, which hands read tools to a builder of
 * their own.
 */
import { splitNews } from "../news";
import { isRecord } from "../records";
import { summarizeToolArgs, toolPathLabel } from "./argumentSummaries";
import { findOutputFilePath, findTaskId, isChatArtifactPath } from "./resultFiles";
import {
  ALWAYS_EVICTABLE_TOOLS,
  baseToolName,
  isBashTool,
  isNeverEvictedTool,
  isReadTool,
  isTaskOutputTool,
  normalizedToolName,
} from "./toolNames";

/**
 * Replaces old tool results with short stubs, which keeps the conversation small. The host does this during a run, and
 * the window between turns. Both must produce the same stubs.
 */

export interface StoredResult {
  toolName?: string;
  args?: unknown;
  resultPayload?: unknown;
  outputFile?: string;
}

/**
 * A blank `outputFile` counts as missing, and the path is then looked up in the payload.
 */
const fileOf = (outputFile: string | undefined, payload: unknown): string | undefined =>
  outputFile?.trim() ? outputFile : findOutputFilePath(payload);

/** Whether the model can get the result again. Only such a result may be removed. */
export function isEvictableToolResult(
  { toolName, args, resultPayload, outputFile }: StoredResult,
  profile?: string,
): boolean {
  // This comes before the other checks, so a tool on the never-evicted side stays even if its
  // output is in a file.
  if (!toolName || isNeverEvictedTool(toolName)) return false;
  // A background command's result is its task's id, which the model needs to read the output.
  if (isBashTool(toolName) && isRecord(args) && args.background === true) return false;
  if (isReadTool(toolName) || ALWAYS_EVICTABLE_TOOLS.has(normalizedToolName(toolName))) return true;
  // From here on, a result without a file stays, since its stub couldn't say where the whole text
  // is.
  const file = fileOf(outputFile, resultPayload);
  if (!file) return false;
  // For a task's output, any file will do if the task's id is known, as the stub names the id to
  // fetch it with. For other tools the file must lie in a chat's own folders.
  return (
    (isTaskOutputTool(toolName) && Boolean(findTaskId(args, resultPayload))) ||
    isChatArtifactPath(file, profile)
  );
}

/**
 * A last line without a line break counts too: "a\nb" and "a\nb\n" both give 2, and an empty text
 * gives 0.
 */
function countTextLines(text: string): number {
  let breaks = 0;
  for (let at = text.indexOf("\n"); at >= 0; at = text.indexOf("\n", at + 1)) breaks++;
  return breaks + (text && !text.endsWith("\n") ? 1 : 0);
}

/**
 * Counts characters, not bytes, and shows at least 1: 300 characters give 1, and 1,536 give 2. The
 * fixed locale keeps the digits the same whatever the system's language.
 */
const kilobytes = (text: string): string => Math.max(1, Math.round(text.length / 1024)).toLocaleString("en");

function describeOmittedSize(text: string): string {
  const lines = omittedLines(text);
  const count =
    lines === undefined ? "" : `, ${lines.toLocaleString("en")} ${lines === 1 ? "line" : "lines"}`;
  return `not shown: ${kilobytes(text)} KB${count} omitted`;
}

function omittedLines(text: string): number | undefined {
  // JSON on a single line hides the breaks of its texts as escapes, so it has to be parsed before
  // they can be counted.
  if (text.includes("\n") || !text.startsWith("{")) return countTextLines(text);
  let record: unknown;
  try {
    record = JSON.parse(text);
  } catch {
    // Cut JSON counts as text.
  }
  if (!isRecord(record)) return countTextLines(text);
  const { outputLineCount, stdout, stderr, content } = record;
  // A count given in the record wins. Otherwise stdout "a\nb\n" and stderr "c" give 2 + 1 = 3
  // lines, and a record with none of these fields gives a size without lines.
  if (Number.isFinite(outputLineCount) && (outputLineCount as number) >= 0) return outputLineCount as number;
  const lines = (value: unknown) => (typeof value === "string" ? countTextLines(value) : 0);
  if (typeof stdout === "string" || typeof stderr === "string") return lines(stdout) + lines(stderr);
  return typeof content === "string" ? countTextLines(content) : undefined;
}

/**
 * Must keep matching the wording of the stubs built below. If it didn't, a stub would be taken for
 * a result, and its own small size would replace that of the original.
 */
const STUB = /^\[.* — (.*; )?(not shown: .* omitted|contents omitted).*\]$/;

export function buildReadEvictionStub(name: unknown, args: unknown, text?: string): string {
  // An earlier stub stays, since it names the size of the original text.
  if (text && STUB.test(text)) return text;
  const given = isRecord(args) ? args : {};
  const isRange = /^read_?range$/.test(normalizedToolName(name));
  const range = isRange
    ? `:${given.start_line ?? given.offset ?? "?"}-${given.end_line ?? given.limit ?? "?"}`
    : "";
  const size = text === undefined ? "contents omitted" : describeOmittedSize(text);
  return `[Read: ${toolPathLabel(args)}${range} — re-read before editing; ${size}]`;
}

export function buildEvictedToolResultStub(
  name: unknown,
  args: unknown,
  text?: string,
  { outputFile, resultPayload }: { outputFile?: string; resultPayload?: unknown } = {},
): string {
  if (isReadTool(name)) return buildReadEvictionStub(name, args, text);
  if (text && STUB.test(text)) return text;
  const file = fileOf(outputFile, resultPayload);
  const whole = file ? `; full output: ${file}` : "";
  const tool = baseToolName(name);
  if (!isTaskOutputTool(name)) {
    const size = text === undefined ? "contents omitted" : describeOmittedSize(text);
    return `[${tool}: ${summarizeToolArgs(name, args)} — ${size}${whole}]`;
  }
  // Without an id in the arguments or the payload, the summary of the arguments takes its place.
  const id = findTaskId(args, resultPayload) ?? summarizeToolArgs(name, args);
  const size = text === undefined ? "contents omitted" : `not shown: ${kilobytes(text)} KB omitted`;
  if (normalizedToolName(name) !== "checktaskoutput")
    return `[${tool}: ${id} — ${size}${whole}; re-fetch via CheckTaskOutput task_id=${id}]`;
  // Repeats the offset of the old call, so that the new one asks for the same place.
  const offset = isRecord(args) && args.offset !== undefined ? ` offset=${args.offset}` : "";
  return `[CheckTaskOutput: ${id} — ${size}; re-fetch via CheckTaskOutput task_id=${id}${offset}]`;
}

/** Returns undefined if the stub isn't shorter than the result. Reminders after the result are kept. */
export function buildEvictionStubIfShorter(
  ...[name, args, text, more]: Parameters<typeof buildEvictedToolResultStub>
): string | undefined {
  // The reminders are split off first, so that they count neither in the stub's size nor in the
  // comparison.
  const [result, news] = splitNews(text ?? "");
  const stub = buildEvictedToolResultStub(name, args, text === undefined ? text : result, more);
  // Without a text, `result` is empty and no stub can be shorter. An earlier stub that comes back
  // unchanged isn't shorter either, so it isn't replaced again.
  return stub.length < result.length ? stub + news : undefined;
}
