import { chatStore } from "../../chat";
import {
  joinWithReminders,
  modelLabelForSession,
  noteRemindersTold,
  type SteeredMessage,
} from "../../context";
import { endOfBranchWith } from "../reply/branchEnd";
import type { TurnCall } from "./turnCall";

/**
 * Called when the model has received messages that the user sent into the running turn. They are added after the
 * reply so far, and the turn continues in a new reply. If that fails, it continues in the old one.
 */
export async function splitReply(call: TurnCall, taken: readonly SteeredMessage[]): Promise<void> {
  const { chatId, replyId, requestId, turnToken } = call;
  const { addUserMessage, addAssistantStub, getMessage } = chatStore.getState();
  const payloads = taken.map(({ payload }) => payload);
  const modelLabel = modelLabelForSession(chatId);
  await call.processor.flushPartial();
  const text = payloads.flatMap(({ text }) => text || []).join("\n---\n");
  const modelText = joinWithReminders(
    taken.map(({ payload, modelText }) => ({ words: payload.text, modelText })),
  );
  const message = await addUserMessage(chatId, {
    text,
    llmTextOverride: modelText === text ? undefined : modelText,
    images: payloads.flatMap(({ images }) => images),
    fileAttachments: payloads.flatMap(({ attachments }) => attachments),
    parentId: endOfBranchWith(chatId, replyId),
    modelLabel,
    continuesTurn: true,
    turnToken,
    sentAs: taken.map(({ id }) => id),
  });
  for (const { id } of taken) noteRemindersTold(chatId, id);
  const reply = await addAssistantStub(chatId, {
    streamJobId: requestId,
    parentId: message.id,
    timestamp: getMessage(chatId, replyId)?.timestamp,
    modelLabel,
    continuesTurn: true,
    turnToken,
  });
  await call.processor.handOver();
  call.replyIds.push(reply.id);
  call.processor = call.createProcessor(reply.id);
}
