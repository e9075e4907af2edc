/*
 * Turns one stored tool event into the view model that the tool display draws, using the
 * permissions that the surrounding reply provides. The model is memoized on the event, its key and
 * the permission context, so a new permission state also builds a new model.
 */
import { memo, useMemo } from "react";
import type { ToolEventContent, ToolPayload } from "../../../contract";
import type { ModelSize } from "../status/modelColors";
import { ToolCallDisplay } from "../tools/ToolCallDisplay";
import { toToolViewModelWithPermission } from "../tools/toolViewModel";
import { useReplyPermissions } from "./replyContext";

interface ToolEventViewProps {
  content: ToolEventContent;
  callKey: string;
  modelType: ModelSize;
}

/** A stored tool call with the permission request that it waits for. */
export const ToolEventView = memo(({ content, callKey, modelType }: ToolEventViewProps) => {
  const permissions = useReplyPermissions();

  const tool = useMemo(() => {
    // Content without a payload is itself read as the payload, and a missing event type is taken
    // as "result".
    const payload = content.payload ?? (content as unknown as ToolPayload);
    return toToolViewModelWithPermission(payload, content.eventType ?? "result", callKey, permissions);
  }, [content, callKey, permissions]);
  return <ToolCallDisplay tool={tool} modelType={modelType} />;
});
