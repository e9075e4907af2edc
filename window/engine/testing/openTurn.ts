import type { AssistantMessageData, LLMResponseEvent, ResponseContentItem } from "../../../contract";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { chatStore, connectChat } from "../../chat";
import { answerChats } from "../../chat/testing/fakeChatHost";
import { collectToolCallsOfMessage, selectTailFloorToolCallIds } from "../../context";
import { editsForChat } from "../../edits";
import { engineForChat } from "../servicesBelow";

const PROJECT = "/work/app";

/** A chat whose turn has begun, with an empty reply, on a host that a test plays. */
export async function openTurn() {
  const transport = createFakeTransport();
  const chats = answerChats(transport);
  Object.assign(window, createBridge(transport, { isDictationWindow: false, isExecutorWindow: false }));
  for (const channel of ["llm:abort", "chat:save-chat-file-diffs", "chat:save-workflow-state"])
    transport.answer(channel, () => true);
  connectChat({
    ...editsForChat,
    ...engineForChat,
    collectToolCallsOfMessage,
    selectTailFloorToolCallIds,
    isNeverEvictedTool: () => false,
    isEvictableToolResult: () => true,
  });
  const chatId = crypto.randomUUID();
  const store = chatStore.getState();
  store.setCurrentPath(PROJECT);
  store.ensureSessionInitialized(chatId);
  store.setSessionProject(chatId, PROJECT);
  const turnToken = store.beginTurn(chatId);
  store.acceptConversationSnapshot(chatId, chats.historyOf(chatId));
  const question = await store.addUserMessage(chatId, { text: "Do it" });
  const reply = await store.addAssistantStub(chatId, { streamJobId: "job", parentId: question.id });

  const replyData = (id = reply.id) =>
    chatStore.getState().getMessage(chatId, id)?.messageData as AssistantMessageData;
  return {
    transport,
    chatId,
    projectPath: PROJECT,
    turnToken,
    replyId: reply.id,
    questionId: question.id,
    replyData,
    segments: (id?: string): ResponseContentItem[] => replyData(id)?.responseContent ?? [],
    respond: (id: string, event: Omit<LLMResponseEvent, "id">) =>
      transport.emit("llm:response", { id, ...event }),
  };
}
