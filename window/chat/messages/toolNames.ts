/*
 * Finds a payload's call id, where an empty id counts as missing.
 */
import type { ToolPayload } from "../../../contract";

export const payloadToolCallId = (payload: ToolPayload | null | undefined): string | undefined =>
  payload?.toolCallId || payload?.meta?.call_id || payload?.callId;
