/*
 * Decides which finished tool calls of the shown branch a summary should keep whole and which
 * shrink to one line. classifyToolCalls first walks the branch, then pulls out the calls that have
 * a result and builds two sets of call ids: calls that the assistant's text refers to, and the
 * last lookup in a message that goes on to answer. classifyTool then judges each call by its name
 * and those sets. The calls and both sets must come from the same branch, since they are matched
 * by call id and message id. No state is kept between runs.
 */
import type { AssistantMessageData, ChatMessage, ResponseContentItem } from "../../../contract";
import { type AssistantMessage, isAssistantMessage } from "../../chat";
import { createCondensedRepresentation, isExplorationToolName } from "./explorationTools";

interface HistoryToolCall {
  id: string;
  name: string;
  args: Record<string, unknown>;
  result: unknown;
  messageId: string;
  /** the call's position in its message */
  index: number;
}

export interface ToolCallClassification {
  toolCallId: string;
  toolName: string;
  /** "action" changed something, "resolution" found something that was used, "exploration" only searched or read */
  category: "action" | "resolution" | "exploration";
  relevance: "high" | "low";
  preserveInSummary: boolean;
  condensedRepresentation?: string;
}

/**
 * Names must match exactly, including case. A listed tool is kept whatever the text says, so web
 * searches count as actions here and never reach the mention checks.
 */
const ACTION_TOOL_NAMES = new Set([
  "Edit",
  "Write",
  "Bash",
  "Terminal",
  "NotebookEdit",
  "TodoWrite",
  "Task",
  "WebFetch",
  "WebSearch",
  "SearchWeb",
  "CaptureScreenshot",
  "TaskModify",
  "AskUserQuestion",
]);

type Selections = Readonly<Record<string, string>>;

/** The messages of the shown branch. Each is followed by its selected child, or else by its first one. */
function filterToActiveBranch(messages: readonly ChatMessage[], selections: Selections): ChatMessage[] {
  const byId = new Map(messages.map((message) => [message.id, message]));
  const visited = new Set<ChatMessage>();
  // The walk starts at the first message of the array. It ends at a message without children, at
  // an id that isn't in the array, or at a message seen before, so a loop in the links can't hang
  // it. A selected id that is missing from the array also ends the branch, because the first child
  // is tried only if nothing is selected.
  for (let at: ChatMessage | undefined = messages[0]; at && !visited.has(at); ) {
    visited.add(at);
    at = byId.get(selections[at.id] ?? at.children_id[0]);
  }
  // Filtering the input keeps its order, which can differ from the order of the walk.
  return messages.filter((message) => visited.has(message));
}

const segmentsOf = ({ messageData }: AssistantMessage): AssistantMessageData["responseContent"] =>
  messageData.responseContent ?? [];

/**
 * A call enters the list through its result event, so a call that has none yet is left out. The
 * index is given after this filtering, within one message: if three calls start and two have
 * results, those two get 0 and 1.
 */
function extractToolCalls(messages: readonly ChatMessage[]): HistoryToolCall[] {
  return messages.filter(isAssistantMessage).flatMap((message) =>
    segmentsOf(message)
      .flatMap((segment) => {
        const event = segment.type === "tool_event" ? segment.content : undefined;
        if (event?.eventType !== "result" || !event.toolCallId) return [];
        // An empty raw gives way to result, and an empty result to summary. The defaults keep an
        // event without a payload from throwing.
        const { raw, result, summary, args = {} } = event.payload ?? {};
        return {
          id: event.toolCallId,
          name: event.toolName || "unknown",
          args,
          result: raw || result || summary || "",
          messageId: message.id,
        };
      })
      .map((call, index) => ({ ...call, index })),
  );
}

/**
 * A path has to start the line or follow a space or colon, and needs a dot followed by letters. In
 * "lib/util.py:3: def f" this captures "lib/util.py", while "Makefile" gives nothing.
 */
const PATH_IN_LINE = /(?:^|[\s:])([./]?[\w\-./]+\.[a-zA-Z]+)/;

/**
 * Takes at most one path from a line, the first, and skips lines without one.
 */
const extractFilePathsFromResult = (result: string): string[] =>
  result.split("\n").flatMap((line) => PATH_IN_LINE.exec(line)?.[1] ?? []);

/** The ids of the calls whose file, address or results are mentioned in the assistant's text. */
function findReferencedTools(
  calls: readonly HistoryToolCall[],
  messages: readonly ChatMessage[],
): Set<string> {
  // Just the visible answer text is searched, not the reasoning. The line breaks keep the end of
  // one segment and the start of the next from forming a path together.
  const text = messages
    .filter(isAssistantMessage)
    .flatMap(segmentsOf)
    .flatMap((segment) => (segment.type === "raw_text" && segment.content ? segment.content : []))
    .join("\n");
  // The empty string is ruled out because every text includes it, which would mark such a call as
  // mentioned.
  const isNamed = (value: unknown) => typeof value === "string" && value !== "" && text.includes(value);
  // The arguments count for any tool, but the paths in a result count only for exploration tools.
  // A Grep is therefore mentioned as soon as the text names one file that it found.
  const isReferenced = ({ name, args, result }: HistoryToolCall): boolean =>
    isNamed(args.path ?? args.file_path ?? args.notebook_path) ||
    isNamed(args.url) ||
    (isExplorationToolName(name) &&
      typeof result === "string" &&
      extractFilePathsFromResult(result).some(isNamed));
  return new Set(calls.filter(isReferenced).map(({ id }) => id));
}

/** Whether text follows a tool's result, which means that the assistant found what it was looking for. */
const answersAfterTools = (segments: readonly ResponseContentItem[]): boolean => {
  const firstResult = segments.findIndex(
    (segment) => segment.type === "tool_event" && segment.content.eventType === "result",
  );
  // Text before the first result is only an announcement, and blank text is no answer, so neither
  // counts.
  return (
    firstResult >= 0 &&
    segments.slice(firstResult).some((segment) => segment.type === "raw_text" && segment.content.trim())
  );
};

/**
 * Takes one call at most from each answered message. It relies on the calls being in message
 * order, as extractToolCalls returns them, to find the latest lookup. A message that used no
 * exploration tool adds nothing.
 */
function findLastExplorationBeforeResponses(
  calls: readonly HistoryToolCall[],
  messages: readonly ChatMessage[],
): Set<string> {
  const answered = messages
    .filter(isAssistantMessage)
    .filter((message) => answersAfterTools(segmentsOf(message)));
  return new Set(
    answered.flatMap(
      ({ id }) =>
        calls.findLast(({ messageId, name }) => messageId === id && isExplorationToolName(name))?.id ?? [],
    ),
  );
}

/**
 * The order of the checks matters: an Edit whose file is mentioned stays an action and doesn't
 * become a resolution. A tool in neither list ends up as exploration unless the text mentions its
 * file or address.
 */
function classifyTool(
  call: HistoryToolCall,
  referenced: ReadonlySet<string>,
  lastExploration: ReadonlySet<string>,
): ToolCallClassification {
  const { id: toolCallId, name: toolName } = call;
  const kept = { toolCallId, toolName, relevance: "high", preserveInSummary: true } as const;
  if (ACTION_TOOL_NAMES.has(toolName)) return { ...kept, category: "action" };
  if (referenced.has(toolCallId) || lastExploration.has(toolCallId))
    return { ...kept, category: "resolution" };
  return {
    toolCallId,
    toolName,
    category: "exploration",
    relevance: "low",
    preserveInSummary: false,
    condensedRepresentation: createCondensedRepresentation(call),
  };
}

function classifyToolCalls({
  messages,
  branchSelections,
}: {
  messages: readonly ChatMessage[];
  branchSelections?: Selections | null;
}): Map<string, ToolCallClassification> {
  const branch = filterToActiveBranch(messages, branchSelections ?? {});
  const calls = extractToolCalls(branch);
  const referenced = findReferencedTools(calls, branch);
  const lastExploration = findLastExplorationBeforeResponses(calls, branch);
  // If two results share an id, the later one replaces the earlier one but keeps its place in the
  // map.
  return new Map(calls.map((call) => [call.id, classifyTool(call, referenced, lastExploration)]));
}

/** Separates calls that matter for a summary from calls that only searched or read. */
export const ToolCallClassifier = {
  classifyToolCalls,
  filterToActiveBranch,
  extractToolCalls,
  findReferencedTools,
  extractFilePathsFromResult,
  findLastExplorationBeforeResponses,
  classifyTool,
};
