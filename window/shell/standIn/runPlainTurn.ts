/*
 * Runs one turn from prompt to finished answer. The host prepares the turn, the chat store begins
 * it and takes the question and an empty reply, and the streamed text then fills that reply. One
 * token links preparation, turn and model request. Only the current prompt is put in `messages`,
 * not the earlier ones.
 */
import { chatPersistence, chatStore } from "../../chat";
import { startLLMRequest } from "../../context";
import { getActiveMainPreset, getErrorMessage } from "../../core";

/** Stands for the engine until it is built: one question, one answer, no tools shown. */
export async function runPlainTurn(chatId: string, prompt: string): Promise<void> {
  const chats = chatStore.getState;
  const modelPreset = getActiveMainPreset();
  // Thrown before anything has begun, so there's no turn to end. The caller shows the text.
  if (!modelPreset) throw new Error("Connect a model first, in the settings.");
  const cwd = chats().getSessionProject(chatId) ?? chats().currentPath ?? "";
  const token = crypto.randomUUID();
  // Stands before `beginTurn` and the try block: if the host refuses, no turn was begun and none
  // has to be ended.
  const snapshot = await window.hostAPI.prepareChatTurn({ chatId, token, prompt, cwd });
  chats().beginTurn(chatId, {}, token);
  try {
    chats().acceptConversationSnapshot(chatId, snapshot);
    await chatPersistence.adoptMaterializedChatForPath(cwd, chatId);
    const question = await chats().addUserMessage(chatId, { text: prompt });
    // Made before the request starts, because the stub must already carry the id under which the
    // answer will stream.
    const requestId = crypto.randomUUID();
    const reply = await chats().addAssistantStub(chatId, { streamJobId: requestId, parentId: question.id });
    const request = await startLLMRequest({
      modelPreset,
      messages: [{ role: "user", content: prompt }],
      requestId,
      projectDir: cwd,
      chatId,
      assistantMsgId: reply.id,
      preparationToken: token,
    });
    let failure: unknown;
    let answer = "";
    request.onError((error) => {
      failure = error;
    });
    // Replaces the whole content of the reply, so it needs the full answer so far. After the
    // deltas "Hel" and "lo" it gets "Hel", then "Hello".
    const show = (content: string) =>
      chats().updateMessageMainResponse(chatId, reply.id, [], [{ type: "raw", order: 1, content }]);
    request.onDelta((deltas) => {
      for (const delta of deltas) if (delta.type === "content") answer += delta.text;
      void show(answer);
    });
    await request.response();
    // Awaited, unlike the calls during streaming, so the final text is stored before the message
    // is finalized. After an error, the error's text replaces any partial answer.
    await show(failure ? getErrorMessage(failure) : answer);
    await chats().finalizeAssistantMessage(chatId, reply.id, {
      stopReason: failure ? "error" : "response_finish",
      stopContext: failure ? { error: getErrorMessage(failure) } : undefined,
    });
  } finally {
    // Runs after failures too; otherwise the chat would remain in this turn.
    chats().endTurn(chatId, token);
  }
}
