import type { ChatMessage } from "../../../contract";
import { lastAssistantMessage } from "../executor/lastReply";

const TOOL_ACTIVITY_SEGMENT_TYPES = ["tool_group", "tool_event", "file_edit"];

/**
 * What the run's last reply says after its last piece of work. The user may have talked on in the chat. The first
 * two messages are the run's whatever their time is: the clock may have been set back meanwhile.
 */
export function extractFinalRunText(messages: readonly ChatMessage[], finishedAt: number): string | null {
  const ofRun = messages.filter(
    ({ timestamp }, place) => place < 2 || new Date(timestamp).getTime() <= finishedAt,
  );
  const segments = lastAssistantMessage(ofRun)?.messageData.responseContent ?? [];
  const lastWork = segments.findLastIndex(({ type }) => TOOL_ACTIVITY_SEGMENT_TYPES.includes(type));
  const pieces = segments.slice(lastWork + 1).map((segment) => {
    if (segment.type === "raw_text") return segment.content;
    // A reply's fenced blocks are kept as segments of their own, and belong to what it says.
    if (segment.type === "code_block") return fenced(segment.content.language, segment.content.text);
    return segment.type === "terminal_command" ? fenced("bash", segment.content.text) : "";
  });
  return pieces.join("").trim() || null;
}

function fenced(language: string, code: string): string {
  const longestInside = Math.max(2, ...(code.match(/`+/g) ?? []).map(({ length }) => length));
  const fence = "`".repeat(longestInside + 1);
  return `\n${fence}${language}\n${code.replace(/\n$/, "")}\n${fence}\n`;
}
