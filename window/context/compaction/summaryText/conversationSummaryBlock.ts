import {
  type AssistantMessageData,
  type CondensedTranscriptEntry,
  frameSummary,
  summarizeToolArgs,
} from "../../../../contract";
import { describeCallAndResult } from "./toolCallSummaries";
import { DEFAULT_TRANSCRIPT_CHAR_BUDGET, resolveTranscriptCharBudget } from "./transcriptBudget";

/** A summary as the model reads it, with a line for each of the newest tool calls that it stands for. */

const MOST_LINES = 100;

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

type TranscriptBudget = number | { maxEntries?: number; maxBytes?: number };

export function buildConversationSummaryBlock(
  summaryText: string,
  entries: readonly CondensedTranscriptEntry[] = [],
  budget: TranscriptBudget = {},
): string {
  const { maxEntries = MOST_LINES, maxBytes = DEFAULT_TRANSCRIPT_CHAR_BUDGET } =
    typeof budget === "number" ? { maxBytes: budget } : budget;
  const lines = newestLines(entries, Math.floor(maxEntries), Math.floor(maxBytes));
  const elided = entries.length - lines.length;
  const record = [elided > 0 && elidedToolReferencesNote(elided), lines.join("\n")].filter(Boolean);
  return frameSummary([summaryText, ...record].join("\n\n"));
}

/** The newest line is shown even when it alone is too long. */
function newestLines(entries: readonly CondensedTranscriptEntry[], most: number, room: number): string[] {
  const lines: string[] = [];
  if (room <= 0) return lines;
  let length = 0;
  for (let index = entries.length - 1; index >= 0 && lines.length < most; index--) {
    const line = formatTranscriptLine(entries[index]);
    length += line.length + (lines.length > 0 ? 1 : 0);
    if (length > room && lines.length > 0) break;
    lines.unshift(line);
    if (length > room) break;
  }
  return lines;
}

/** The summary of the reply's own older part; empty without one. */
export function intraTurnSummaryBlock(
  { intraTurnSummary }: AssistantMessageData,
  transcriptBudget?: number,
): string {
  const text = intraTurnSummary?.text?.trim();
  return text
    ? buildConversationSummaryBlock(
        text,
        intraTurnSummary?.condensedTranscript,
        resolveTranscriptCharBudget(transcriptBudget),
      )
    : "";
}

export const coveredToolCallIdsOf = ({ intraTurnSummary }: AssistantMessageData): ReadonlySet<string> =>
  new Set(intraTurnSummary?.coveredToolCallIds);
