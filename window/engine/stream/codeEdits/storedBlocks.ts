/*
 * Maps each stored segment to the kind of block that the live stream also builds, and skips what
 * has no block. The order of the segments is kept, and block order numbers are left to whoever
 * adds the result to a list.
 */
import type { ResponseContentItem } from "../../../../contract";
import type { NewBlock } from "./blockList";

/** Turns a stored reply's segments back into blocks. Events that the window added itself are left out. */
export const readStoredBlocks = (
  segments: readonly ResponseContentItem[],
  modelType: string | undefined,
): NewBlock[] => segments.flatMap((segment) => toBlock(segment, modelType) ?? []);

/**
 * Returning undefined drops a segment, since the caller turns it into an empty array that flatMap
 * removes.
 */
function toBlock(segment: ResponseContentItem, modelType: string | undefined): NewBlock | undefined {
  switch (segment.type) {
    case "raw_text":
      return { type: "raw", content: segment.content, data: { turnStart: segment.turnStart } };
    case "code_block":
      return { type: "code", content: segment.content.text, data: { language: segment.content.language } };
    case "terminal_command":
      return { type: "terminal", content: segment.content.text, data: {} };
    case "reasoning_block": {
      const { reasoningText, ...data } = segment.content;
      const content = reasoningText.map(({ body }) => body).join("\n");
      // The model type stored with the thought wins, and the caller's value only fills a gap.
      return { type: "reasoning", content, data: { ...data, modelType: data.modelType ?? modelType } };
    }
    case "file_edit": {
      const { filepath, editContent, editDescription: description, toolCallId } = segment.content;
      return { type: "file", content: editContent, data: { filepath, description, toolCallId } };
    }
    case "tool_event":
      if (segment.content.synthetic) return undefined;
      return { type: "tool", content: "", data: { ...segment.content, modelType } };
    case "tool_group":
      return { type: "tool_group", content: "", data: segment.content } as NewBlock;
    // Segment types without a case vanish from the reply without an error.
    default:
      return undefined;
  }
}
