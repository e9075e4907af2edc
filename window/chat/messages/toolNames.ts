import { isEditOrWriteTool, type ToolEventContent, type ToolPayload } from "../../../contract";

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
