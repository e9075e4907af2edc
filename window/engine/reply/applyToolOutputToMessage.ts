import type { ToolPayload } from "../../../contract";
import { chatStore } from "../../chat";

/**
 * Stores the result of a tool call that was answered after its turn had ended, and ends the reply that waited for it.
 * If none of the chat's replies contains the call, the call is added to the last one. Returns false if the chat has no
 * replies at all.
 */
export async function applyToolOutputToMessage(
  chatId: string,
  toolCallId: string,
  toolName: string,
  toolInput: Record<string, unknown>,
  output: unknown,
  isError: boolean,
  ended: Pick<ToolPayload, "ending" | "printed" | "told"> = {},
): Promise<boolean> {
  const { finishCall, finalizeAssistantMessage, getMessage } = chatStore.getState();
  const result = isError ? { error: output, ...ended } : { raw: output, told: ended.told };
  const replyId = await finishCall(chatId, { id: toolCallId, name: toolName, args: toolInput }, result);
  if (!replyId) return false;
  const data = getMessage(chatId, replyId)?.messageData;
  if (data && "stopReason" in data && data.stopReason) return true;
  await finalizeAssistantMessage(
    chatId,
    replyId,
    ended.ending === "stopped"
      ? { stopReason: "user_stop" }
      : { stopReason: "response_finish", isContinuation: true },
  );
  return true;
}
