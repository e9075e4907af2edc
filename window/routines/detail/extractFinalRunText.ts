import type { ChatMessage } from "../../../contract";
import { fenceFor } from "../../kit";
import { lastAssistantMessage } from "../executor/lastReply";

const TOOL_ACTIVITY_SEGMENT_TYPES = ["tool_group", "tool_event", "file_edit"];

/**
 * The text of the run's last reply after its last tool call. Later messages are ignored, because the user may have
 * continued the chat. The first two messages always belong to the run, even if their times are wrong because the clock
 * was changed.
 */
export function extractFinalRunText(messages: readonly ChatMessage[], finishedAt: number): string | null {
  const ofRun = messages.filter(
    ({ timestamp }, place) => place < 2 || new Date(timestamp).getTime() <= finishedAt,
  );
  const segments = lastAssistantMessage(ofRun)?.messageData.responseContent ?? [];
  const lastWork = segments.findLastIndex(({ type }) => TOOL_ACTIVITY_SEGMENT_TYPES.includes(type));
  const pieces = segments.slice(lastWork + 1).map((segment) => {
    if (segment.type === "raw_text") return segment.content;
    // Code blocks are stored as separate segments, but belong to the text.
    if (segment.type === "code_block") return fenced(segment.content.language, segment.content.text);
    return segment.type === "terminal_command" ? fenced("bash", segment.content.text) : "";
  });
  return pieces.join("").trim() || null;
}

function fenced(language: string, code: string): string {
  const fence = fenceFor(code);
  return `\n${fence}${language}\n${code.replace(/\n$/, "")}\n${fence}\n`;
}
