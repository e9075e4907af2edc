/*
 * Answers a prepared turn with one call to `sendPrompt`, without the workflow engine. A failure of
 * that call is caught and kept as text, and the turn is then ended in both cases, so the caller
 * gets an id even when the prompt failed. A failure to add the reply still rejects.
 */
import { chatStore } from "../../chat";
import { LogCategory, logger } from "../../core";
import { sendPrompt } from "../manual/sendPrompt";
import { addReply } from "../reply/addReply";
import { failureText } from "../stream/readFailure";
import type { PreparedTurn } from "./preparedTurn";

/** Runs the turn as a single prompt. Errors are shown in the reply and in the chat. */
export async function runManualTurn(turn: PreparedTurn): Promise<string> {
  const { request, chatId, projectPath, turnToken, input, userMessageId, modelText } = turn;

  const { text, llmTextOverride, images, fileAttachments } = input;
  const isRerun = request.parentUserMessageId !== undefined;
  const replyId = await addReply(
    chatId,
    {
      turnToken,
      parentId: userMessageId,
      ...(isRerun && { parentVariantSnapshot: { text, llmTextOverride, images, fileAttachments } }),
    },
    request.inlineSkillActivations,
  );
  // The user may have stopped the turn while the reply was being added. Nothing has been sent to
  // the model yet.
  if (turn.preparing.isStopRequested) return turn.endStopped(replyId);
  let failure: string | undefined;
  try {
    await sendPrompt({
      chatId,
      projectPath,
      appDescription: request.appDescription,
      systemPrompt: request.systemPrompt,
      text: modelText,
      images,
      fileAttachments,
      userMessageId,
      replyId,
      useAutoFileSelect: request.useAutoFileSelect,
      disableTools: request.disableTools ?? true,
      turnToken,
    });
  } catch (error) {
    failure = failureText(error, "Unknown error");
    logger.error(LogCategory.CHAT, "❌ Manual mode execution failed: {}", failure);
  }
  // Compares with undefined, so that an empty failure text would still count as an error.
  const patch = failure === undefined ? {} : { hasError: true, lastErrorMessage: failure };
  chatStore.getState().endTurn(chatId, turnToken, patch);
  // This id is made up here and names no run of the engine.
  return `manual-${chatId}-${Date.now()}`;
}
