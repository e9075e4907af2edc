import type { ToolEventContent, ToolPayload } from "../../../contract";

/** A tool of an MCP server is named "mcp__", the server, "__" and the tool. */
export const toolBaseName = (toolName: string): string => /^mcp__.+?__(.+)$/.exec(toolName)?.[1] ?? toolName;

export const isEditOrWriteTool = (toolName: string | null | undefined): boolean =>
  ["edit", "write"].includes(toolBaseName(toolName ?? "").toLowerCase());

/** Whether a tool event proposes a change of a file. */
export function isEditToolEvent(
  event: { payload?: ToolPayload } | null | undefined,
  content?: Pick<ToolEventContent, "toolName"> | null,
): boolean {
  const payload = event?.payload;
  return isEditOrWriteTool(
    content?.toolName || payload?.name || payload?.displayName || payload?.toolName || "",
  );
}

export const payloadToolCallId = (payload: ToolPayload | null | undefined): string | undefined =>
  payload?.toolCallId || payload?.meta?.call_id || payload?.callId;
