import {
  baseToolName,
  CALL_AFTER_DENIAL,
  CALL_AFTER_FAILED_WRITE,
  CALL_BROKEN_OFF,
  CALL_STOPPED,
  CALL_UNANSWERED,
  CHANGED_MEANWHILE,
  isBashTool,
  questionsIn,
  TOOL_CANCELLED_BY_USER,
} from "../../../contract";
import { i18n, localizeHostText } from "../../i18n";
import { type DetectedPath, findPathsInText } from "../mentions/pathsInText";
import { parseJsonObject } from "./parseJsonObject";
import { readAnswers, readShortAnswers } from "./results/askedQuestions";
import { type BatchReadEntry, parseBatchReadOutput } from "./results/batchRead";
import { countOutputLines, dottedExtensionOf, stripLineNumberPrefixes } from "./results/outputText";
import { parseScreenshotResult, readServerPictures, type ScreenshotImage } from "./results/screenshot";
import { isFileTool, isReadDisplayName, summarizeToolCall, toolPathArguments } from "./summarizeToolCall";
import type { ToolViewModel } from "./toolViewModel";

/** The host puts these marks before errors in which the operating system has refused something. */
const DENIALS = {
  "SCREEN_RECORDING_DENIED: ": "openScreenRecordingSettings",
  "ACCESSIBILITY_DENIED: ": "openAccessibilitySettings",
} as const;

export interface SystemDenial {
  text: string;
  opener: (typeof DENIALS)[keyof typeof DENIALS];
}

type SummaryPath = Pick<DetectedPath, "path" | "isDirectory">;

/** Everything that a call's row shows, read from the call's arguments and result. */
export interface ToolCallFacts {
  summary: string;
  summaryPaths: SummaryPath[];
  /** the files of the call, if there are several */
  filePaths?: string[];
  denial?: SystemDenial;
  isLive: boolean;
  /** the text that can be opened below the row; empty if there is none */
  content: string;
  /** such as "lines 10 - 14", "3 lines" or a short answer of the user */
  size: string;
  screenshot?: ScreenshotImage;
  /** pictures from an MCP server */
  pictures: ScreenshotImage[];
  batch?: BatchReadEntry[];
  file?: { content: string; startLineNumber: number; extension: string };
  /** the command line of a shell tool */
  command?: string;
  /** the arguments of an MCP tool, which don't fit into the row */
  given?: Record<string, unknown>;
}

/** The tools whose summary is shown in full, even if it names a file. */
const SPOKEN_SUMMARIES = new Set(
  "commit push bash safe_bash createplan createtask spawnagent todowrite".split(" "),
);

export function readToolCallFacts(tool: ToolViewModel): ToolCallFacts {
  const { toolName, input, state, output = "", error = "", liveOutput = "" } = tool;
  const given = parseJsonObject(input);
  const questions = given && questionsIn(given);
  const act = toolName === "BrowserAct" && readAct(tool);
  const called = tool.subject ?? summarizeToolCall(toolName, input);
  const summary = questions ?? (act || (called === toolName ? "" : called));
  const paths = given && toolPathArguments(given);
  const denial = state === "error" ? readDenial(error) : undefined;
  const isLive = state === "executing" && liveOutput !== "";
  const result = denial ? "" : readContent(tool, isLive);
  const { pictures, text } =
    tool.serverName && state === "done" ? readServerPictures(result) : { pictures: [], text: result };
  const content = questions ? readAnswers(text) : text;
  const hasEnded = state === "done" || state === "error";
  const screenshot = state === "done" ? parseScreenshotResult(output, toolName) : undefined;
  const batch = hasEnded && isReadDisplayName(toolName) ? parseBatchReadOutput(output) : undefined;
  const command = isBashTool(toolName) ? (given?.command ?? given?.cmd) : undefined;
  return {
    // Without arguments, the summary is only the tool's name, which the row shows already.
    summary: summary === toolName ? "" : summary,
    summaryPaths: tool.subject ? [] : readSummaryPaths(toolName, given, summary, (paths?.length ?? 1) === 1),
    filePaths: isFileTool(toolName) && paths && paths.length > 1 ? paths : undefined,
    denial,
    isLive,
    content,
    size:
      (questions && readShortAnswers(text)) ||
      (content ? sizeOf(tool, content, given, { screenshot, batch }) : ""),
    screenshot,
    pictures,
    batch,
    file: state === "done" ? readFile(toolName, given, output) : undefined,
    ...(typeof command === "string" && { command }),
    ...(tool.serverName && given && Object.keys(given).length > 0 && { given }),
  };
}

/** What a call does on a web page, in the words of its result or request. Its arguments are only references. */
function readAct({ state, output = "", permissionInfo: asked }: ToolViewModel): string | undefined {
  const done = state === "done" ? /^Done: (.+)\.$/m.exec(output)?.[1] : undefined;
  return done ?? (asked?.type === "browser_script" ? localizeHostText(asked.scriptPreview) : undefined);
}

/** The paths in a call's summary. If the call is about a single file, the whole summary is its path. */
function readSummaryPaths(
  toolName: string,
  given: Record<string, unknown> | undefined,
  summary: string,
  isOne: boolean,
): SummaryPath[] {
  const tool = baseToolName(toolName);
  if (SPOKEN_SUMMARIES.has(toolName.toLowerCase())) return [];
  if (tool === "OpenBrowserTab" && typeof given?.url === "string") {
    const isFile = !given.url.includes("://") && findPathsInText(given.url).length > 0;
    return isFile ? [{ path: given.url, isDirectory: false }] : [];
  }
  if (!isFileTool(tool)) return findPathsInText(summary);
  return isOne && summary ? [{ path: summary, isDirectory: summary.endsWith("/") }] : [];
}

function readDenial(error: string): SystemDenial | undefined {
  for (const [mark, opener] of Object.entries(DENIALS))
    if (error.startsWith(mark) && error.length > mark.length)
      return { text: error.slice(mark.length), opener };
  return undefined;
}

function readContent(
  { state, output, error, liveOutput, ending, printed }: ToolViewModel,
  isLive: boolean,
): string {
  if (isLive) return liveOutput ?? "";
  if (state === "done") return output ?? "";
  if (state !== "error" || !error) return "";
  if (ending || error === TOOL_CANCELLED_BY_USER)
    return [printed?.trimEnd(), describeEnding(error)].filter(Boolean).join("\n");
  return error.startsWith("Error:") ? error : i18n.t("chat:toolCall.errorPrefix", { error });
}

const DENIED = "The user denied this call";
const ENDINGS: Record<
  string,
  "cancelledByUser" | "unanswered" | "stopped" | "brokenOff" | "afterDenial" | "afterFailedWrite" | undefined
> = {
  [TOOL_CANCELLED_BY_USER]: "cancelledByUser",
  [CALL_UNANSWERED]: "unanswered",
  [CALL_STOPPED]: "stopped",
  [CALL_BROKEN_OFF]: "brokenOff",
  [CALL_AFTER_DENIAL]: "afterDenial",
  [CALL_AFTER_FAILED_WRITE]: "afterFailedWrite",
};

/** The reason why a call was ended, in the user's language. The error itself is written for the model. */
export function describeEnding(error: string): string {
  const known = ENDINGS[error];
  if (known) return i18n.t(`chat:toolCall.${known}`);
  if (error.endsWith(CHANGED_MEANWHILE))
    return i18n.t("common:host.fileChanged", { name: error.slice(0, -CHANGED_MEANWHILE.length) });
  if (!error.startsWith(DENIED)) return error;
  const reason = error.slice(DENIED.length);
  return `${i18n.t("chat:toolCall.deniedByUser")}${reason.startsWith(":") ? reason : "."}`;
}

function sizeOf(
  tool: ToolViewModel,
  content: string,
  given: Record<string, unknown> | undefined,
  { screenshot, batch }: Pick<ToolCallFacts, "screenshot" | "batch">,
): string {
  if (screenshot || tool.ending) return "";
  const range = !batch && isReadDisplayName(tool.toolName) && given && lineRange(tool, given);
  if (range) return range;
  const count = batch
    ? batch.reduce((sum, entry) => sum + countOutputLines(entry.content), 0)
    : tool.outputFileLineCount || countOutputLines(content);
  // German and Italian have plural forms that can't be made by adding an "s".
  if (count > 1 && ["de", "it"].includes(i18n.language))
    return `${count} ${i18n.t("chat:batchRead.linePlural")}`;
  return count > 0 ? i18n.t("chat:toolCall.lineCount", { count, plural: count > 1 ? "s" : "" }) : "";
}

function lineRange(tool: ToolViewModel, given: Record<string, unknown>): string | undefined {
  const { offset, limit } = given;
  if (!Number.isFinite(offset) || (toolPathArguments(given)?.length ?? 0) > 1) return undefined;
  const start = offset as number;
  const count = Number.isFinite(limit) ? (limit as number) : (tool.outputLineCount ?? 0);
  const end = start + count - 1;
  return end > start
    ? i18n.t("chat:toolCall.lineRange", { start, end })
    : i18n.t("chat:toolCall.lineFrom", { start });
}

function readFile(
  toolName: string,
  given: Record<string, unknown> | undefined,
  output: string,
): ToolCallFacts["file"] {
  if (!isReadDisplayName(toolName) || !given) return undefined;
  const paths = toolPathArguments(given) ?? [];
  if (paths.length > 1) return undefined;
  const named = [given.file_path, given.filepath, given.path].find((path) => typeof path === "string");
  const path = paths[0] ?? (named as string | undefined)?.replace(/^"|"$/g, "");
  return path === undefined
    ? undefined
    : { ...stripLineNumberPrefixes(output), extension: dottedExtensionOf(path) };
}
