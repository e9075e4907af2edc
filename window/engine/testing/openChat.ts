/*
 * Sets up a chat for tests over a fake transport. The connections at module level are made once,
 * on import, while each call of openChat makes a new transport, host and chat id, adds answers for
 * several channels, and enters the chat with its project in the shared store. It needs a global
 * window, onto which the bridge is copied.
 */
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { chatStore, connectChat } from "../../chat";
import { answerChats } from "../../chat/testing/fakeChatHost";
import { connectContext, contextForChat } from "../../context";
import { editsForChat, editsForContext } from "../../edits";
import { engineForChat } from "../forRoomsBelow";
import { connectEngine } from "../needs";

connectContext.some({
  ...editsForContext,
  prepareLocalEngine: () => {},
});
connectEngine.some({ clearQuestionDraft: () => {} });

const PROJECT = "/work/app";

export function openChat() {
  const transport = createFakeTransport();
  const host = answerChats(transport);
  Object.assign(window, createBridge(transport, { isDictationWindow: false, isExecutorWindow: false }));
  transport.answer("chat:prepare-turn", ({ chatId }: { chatId: string }) => host.historyOf(chatId));
  for (const channel of ["llm:abort", "chat:save-chat-file-diffs"]) transport.answer(channel, () => true);
  // States are kept by message id, so a read returns what was last saved for that message, or
  // undefined.
  const workflowStates = new Map<string, unknown>();
  transport.answer(
    "chat:save-workflow-state",
    (_project: string, _chat: string, message: string, state: unknown) =>
      Boolean(workflowStates.set(message, state)),
  );
  transport.answer("chat:get-workflow-state", (_project: string, _chat: string, message: string) =>
    workflowStates.get(message),
  );
  connectChat.some({ ...contextForChat, ...editsForChat, ...engineForChat });
  // A random id keeps this chat apart from others in the same store.
  const chatId = crypto.randomUUID();
  const store = chatStore.getState();
  store.setCurrentPath(PROJECT);
  store.ensureSessionInitialized(chatId);
  store.setSessionProject(chatId, PROJECT);
  return { transport, host, chatId, projectPath: PROJECT };
}
