import { normalizedToolName, type ResponseContentItem, type ToolEventContent } from "../../../contract";

/** How the transcript shows a part of a reply. Thoughts and steps can be folded. */
export type SegmentFolding = "reasoning" | "foldable" | "output";

const TOOLS_IN_SIGHT = new Set(["edit", "write", "spawnagent", "askuserquestion"]);
const TEXT_TYPES = new Set(["raw_text", "code_block", "terminal_command"]);

export const isFoldBoundaryTool = ({ toolName }: Pick<ToolEventContent, "toolName">): boolean =>
  TOOLS_IN_SIGHT.has(normalizedToolName(toolName));

/** Whether the segment is the outcome of a user's command such as `/rename`, which is no step of the agent. */
export const isCommandOutcome = (segment: ResponseContentItem): boolean =>
  segment.type === "tool_event" && String(segment.content.toolCallId).startsWith("builtin-");

/** Whether the segment is a note, for example about an automatic commit. Notes stay visible with the answer. */
const isNote = (segment: ResponseContentItem): boolean =>
  isCommandOutcome(segment) ||
  (segment.type === "tool_event" && /^auto-(commit|push)-/.test(String(segment.content.toolCallId)));

/** Whether a tool call was denied or stopped, which the user has to see. */
const wasEnded = (segment: ResponseContentItem): boolean =>
  segment.type === "tool_event" && segment.content.payload?.ending !== undefined;

function foldingOf(segment: ResponseContentItem): SegmentFolding {
  if (isNote(segment) || wasEnded(segment)) return "output";
  if (segment.type === "reasoning_block") return "reasoning";
  if (segment.type === "tool_group") return "foldable";
  return segment.type === "tool_event" && !isFoldBoundaryTool(segment.content) ? "foldable" : "output";
}

/** With `foldInterimOutput`, texts before the final answer are folded too. */
export function classifySegmentFolding(
  segments: readonly ResponseContentItem[],
  { foldInterimOutput = false } = {},
): SegmentFolding[] {
  const foldings = segments.map(foldingOf);
  if (!foldInterimOutput) return foldings;
  const end =
    foldings.findLastIndex((folding, index) => folding !== "reasoning" && !isNote(segments[index])) + 1;
  const start = foldings.slice(0, end).findLastIndex((folding) => folding !== "output") + 1;
  const answerStart = start === end ? segments.length : start;
  return foldings.map((folding, index) =>
    index < answerStart && folding === "output" && TEXT_TYPES.has(segments[index].type)
      ? "foldable"
      : folding,
  );
}
