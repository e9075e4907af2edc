import { memo, useMemo } from "react";
import type { ToolEventContent, ToolPayload } from "../../../contract";
import { getUserMessageText, isUserMessage, useChatStore } from "../../chat";
import type { ModelSize } from "../status/modelColors";
import { ToolCallDisplay } from "../tools/ToolCallDisplay";
import { toToolViewModelWithPermission } from "../tools/toolViewModel";
import { useReply, useReplyPermissions } from "./replyContext";

interface ToolEventViewProps {
  content: ToolEventContent;
  callKey: string;
  modelType: ModelSize;
}

/** A tool call as it's stored, with the permission it waits for. */
export const ToolEventView = memo(({ content, callKey, modelType }: ToolEventViewProps) => {
  const permissions = useReplyPermissions();
  const lateResult = useLateResult(content.eventType === "call" ? callKey : undefined);
  const tool = useMemo(() => {
    const payload = content.payload ?? (content as unknown as ToolPayload);
    return lateResult === undefined
      ? toToolViewModelWithPermission(payload, content.eventType ?? "result", callKey, permissions)
      : toToolViewModelWithPermission({ ...payload, output: lateResult }, "result", callKey, permissions);
  }, [content, callKey, permissions, lateResult]);
  return <ToolCallDisplay tool={tool} modelType={modelType} />;
});

/** What the user answered to a call whose turn had ended: a hidden message after the reply holds it. */
function useLateResult(callId: string | undefined): string | undefined {
  const { chatId, messageId } = useReply();
  return useChatStore(({ getMessage }) => {
    if (!callId) return undefined;
    for (const id of getMessage(chatId, messageId)?.children_id ?? []) {
      const message = getMessage(chatId, id);
      if (message && isUserMessage(message) && message.messageData.toolResultForCallId === callId)
        return getUserMessageText(message);
    }
    return undefined;
  });
}
