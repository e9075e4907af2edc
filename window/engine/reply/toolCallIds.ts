import type { ToolEventContent } from "../../../contract";
import { payloadToolCallId } from "../../chat";

type ToolContent = Partial<Pick<ToolEventContent, "toolCallId" | "payload">>;

export const toolCallIdOf = ({ toolCallId, payload }: ToolContent): string | undefined =>
  toolCallId || payloadToolCallId(payload);

/** Names a tool call among the parts of its reply. */
export const toolEventKey = (content: ToolContent, index: number): string =>
  toolCallIdOf(content) ?? `tool-${index}`;
