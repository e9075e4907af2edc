import { streamRegistry, type ToolEvent } from "../../chat";

/** Records in the stream registry whether a tool waits for its result or for the user. */
export function noteToolEvent(requestId: string, { type, payload }: ToolEvent): void {
  const entry = streamRegistry.get(requestId);
  if (!entry) return;
  const isPending = type === "call" || (type === "result" && Boolean(payload.needsPermission));
  streamRegistry.update(requestId, {
    ...(isPending && { status: "tool_pending" }),
    meta: { ...entry.meta, lastToolEvent: { type, payload } },
  });
}
