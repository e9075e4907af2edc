/*
 * Finds a tool call's id, using the payload's if the direct one is missing or empty.
 */
import type { ToolEventContent } from "../../../contract";
import { payloadToolCallId } from "../../chat";

type ToolContent = Partial<Pick<ToolEventContent, "toolCallId" | "payload">>;

export const toolCallIdOf = ({ toolCallId, payload }: ToolContent): string | undefined =>
  toolCallId || payloadToolCallId(payload);
