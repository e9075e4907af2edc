/*
 * Shows how a built-in command ended by adding a tool event to the chat's messages. The event goes
 * to the latest assistant message that is visible. If there is none, a stub reply is created,
 * given the event and then finalized, so each step waits for the one before it.
 */
import type { ToolPayload } from "../../../contract";
import { chatStore, isAssistantMessage, type ToolEvent } from "../../chat";
import { LogCategory, logger } from "../../core";

/**
 * `success` decides where `message` goes: into the result's output, or into `error`.
 */
interface CommandOutcome {
  success: boolean;
  message?: string;
}

/** Adds the result of a built-in command to the last visible reply. */
export async function showCommandOutcome(
  chatId: string,
  name: string,
  args: string,
  { success, message }: CommandOutcome,
): Promise<void> {
  const { getVisibleMessageIds, getMessage, updateMessageToolEvents, ...chats } = chatStore.getState();
  // The name gets a prefix and a capital, so "rename" becomes "SessionRename".
  const displayName = `Session${name.charAt(0).toUpperCase()}${name.slice(1)}`;
  const payload: ToolPayload = {
    name: displayName,
    displayName,
    toolCallId: `builtin-${name}-${Date.now()}`,
    args: args ? { title: args } : {},
    ...(success ? { result: { output: message } } : { error: message }),
  };
  // Without `synthetic`, a reply that is still being written would lose the event.
  const event: ToolEvent = { type: "result", synthetic: true, payload };

  // `findLast` searches from the end, and an id without a message is passed over.
  const reply = getVisibleMessageIds(chatId)
    .map((id) => getMessage(chatId, id))
    .findLast((shown) => shown && isAssistantMessage(shown));
  if (reply) {
    await updateMessageToolEvents(chatId, reply.id, [event]);
    logger.info(LogCategory.RENDERER, "[ChatInput] Injected tool event into existing message: {}", reply.id);
    return;
  }
  // The stub's id is needed for the event, and finalizing comes last so that the reply ends with
  // the event in it.
  const stub = await chats.addAssistantStub(chatId, { streamJobId: `builtin-${name}-${Date.now()}` });
  await updateMessageToolEvents(chatId, stub.id, [event]);
  await chats.finalizeAssistantMessage(chatId, stub.id, { stopReason: "response_finish", stopContext: {} });
  logger.info(LogCategory.RENDERER, "[ChatInput] Created stub message with tool event: {}", stub.id);
}
