import { normalizedToolName, type ResponseContentItem, type ToolEventContent } from "../../../contract";

/** How the transcript shows a part of a reply: thoughts and steps can be folded away. */
export type SegmentFolding = "reasoning" | "foldable" | "output";

const TOOLS_IN_SIGHT = new Set(["edit", "write", "spawnagent", "askuserquestion"]);
const TEXT_TYPES = new Set(["raw_text", "code_block", "terminal_command"]);

export const isFoldBoundaryTool = ({ toolName }: Pick<ToolEventContent, "toolName">): boolean =>
  TOOLS_IN_SIGHT.has(normalizedToolName(toolName));

/** The user asked for a command such as `/rename`, so its outcome is no step of the agent. */
export const isCommandOutcome = (segment: ResponseContentItem): boolean =>
  segment.type === "tool_event" && String(segment.content.toolCallId).startsWith("builtin-");

/** Notes stay in sight with the answer, though the agent didn't write them, as on an automatic commit. */
const isNote = (segment: ResponseContentItem): boolean =>
  isCommandOutcome(segment) ||
  (segment.type === "tool_event" && /^auto-(commit|push)-/.test(String(segment.content.toolCallId)));

/** Whether a call ended otherwise than the agent meant, which the user has to see. */
const wasEnded = (segment: ResponseContentItem): boolean =>
  segment.type === "tool_event" && segment.content.payload?.ending !== undefined;

function foldingOf(segment: ResponseContentItem): SegmentFolding {
  if (isNote(segment) || wasEnded(segment)) return "output";
  if (segment.type === "reasoning_block") return "reasoning";
  if (segment.type === "tool_group") return "foldable";
  return segment.type === "tool_event" && !isFoldBoundaryTool(segment.content) ? "foldable" : "output";
}

/** With `foldInterimOutput`, only the final answer's text stays in sight. */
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
