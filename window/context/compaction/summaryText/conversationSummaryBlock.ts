import {
  type AssistantMessageData,
  type CondensedTranscriptEntry,
  frameSummary,
  summarizeToolArgs,
} from "../../../../contract";
import { describeCallAndResult } from "./toolCallSummaries";

/** Formats a summary for the model, with one line for each of the newest tool calls that it replaces. */

const MOST_LINES = 100;
const MOST_CHARACTERS = 4096;

const elidedToolReferencesNote = (count: number): string => `[${count} earlier tool reference(s) elided]`;

const cut = (text: string, most: number): string =>
  text.length > most ? `${text.slice(0, most - 3)}…` : text;

function describeArgs({ toolName, args }: CondensedTranscriptEntry): string {
  const text = args.trim();
  if (!text || text === "{}") return "";
  const [, path] = /^\[\w+ file_path=(.*) body omitted\]$/s.exec(text) ?? [];
  if (path) return path;
  if (text.startsWith("[")) return cut(text, 80);
  try {
    return summarizeToolArgs(toolName, JSON.parse(text));
  } catch {
    return cut(text, 60);
  }
}

const formatTranscriptLine = (entry: CondensedTranscriptEntry): string =>
  describeCallAndResult(entry.toolName, describeArgs(entry), entry.result);

export function buildConversationSummaryBlock(
  summaryText: string,
  entries: readonly CondensedTranscriptEntry[] = [],
): string {
  const lines = newestLines(entries);
  const elided = entries.length - lines.length;
  const record = [elided > 0 && elidedToolReferencesNote(elided), lines.join("\n")].filter(Boolean);
  return frameSummary([summaryText, ...record].join("\n\n"));
}

/** The newest line is included even if it's too long by itself. */
function newestLines(entries: readonly CondensedTranscriptEntry[]): string[] {
  const lines: string[] = [];
  let length = 0;
  for (const entry of entries.slice(-MOST_LINES).reverse()) {
    const line = formatTranscriptLine(entry);
    length += line.length + 1;
    if (length > MOST_CHARACTERS && lines.length > 0) break;
    lines.unshift(line);
  }
  return lines;
}

/** If the earlier part of this reply has been summarised, returns the summary for the model. Otherwise returns "". */
export function intraTurnSummaryBlock({ intraTurnSummary }: AssistantMessageData): string {
  const text = intraTurnSummary?.text?.trim();
  return text ? buildConversationSummaryBlock(text, intraTurnSummary?.condensedTranscript) : "";
}

export const coveredToolCallIdsOf = ({ intraTurnSummary }: AssistantMessageData): ReadonlySet<string> =>
  new Set(intraTurnSummary?.coveredToolCallIds);
