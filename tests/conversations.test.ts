// @vitest-environment happy-dom
import { afterAll, beforeAll, expect, it } from "vitest";
import type { AssistantMessageData } from "../contract";
import { createBridge } from "../window/bridge";
import { withHistoryCopies } from "../window/bridge/historyCopies";
import { chatPersistence, chatStore, getChatStorage } from "../window/chat";
import { createHostTransport } from "./support/hostTransport";
import { openTestbed, type Testbed } from "./support/testbed";

let testbed: Testbed;
let project: Testbed["project"];
/**
 * The getter itself, so that each chats() call reads the store's current state and not an old one.
 */
const chats = chatStore.getState;

beforeAll(async () => {
  testbed = await openTestbed();
  project = testbed.project;
  const transport = withHistoryCopies(createHostTransport(testbed.client));
  // The bridge goes on window because admit calls window.hostAPI there.
  Object.assign(window, createBridge(transport, { isDictationWindow: false, isExecutorWindow: false }));
  chats().setCurrentPath(project.path);
});
afterAll(() => testbed.close());

/**
 * Opens a turn in the host and in the store under one new token. The caller passes that token on
 * as the reply's streamJobId and must give it to endTurn to close the turn.
 */
async function admit(chatId: string, prompt: string): Promise<string> {
  const token = crypto.randomUUID();
  const snapshot = await window.hostAPI.prepareChatTurn({ chatId, token, prompt, cwd: project.path });
  chats().beginTurn(chatId, {}, token);
  chats().acceptConversationSnapshot(chatId, snapshot);
  await chatPersistence.adoptMaterializedChatForPath(project.path, chatId);
  return token;
}

const textOf = (chatId: string, messageId: string) =>
  (chats().getMessage(chatId, messageId)?.messageData as AssistantMessageData | undefined)?.responseContent;

/**
 * Plays a whole turn, from admission to release, as a stream would. Each update carries the answer
 * from its beginning, not just the new piece.
 */
async function runTurn(chatId: string, prompt: string, answer: string) {
  const token = await admit(chatId, prompt);
  const user = await chats().addUserMessage(chatId, { text: prompt });
  const reply = await chats().addAssistantStub(chatId, { streamJobId: token, parentId: user.id });
  for (let length = 1; length <= answer.length; length += 3)
    await chats().updateMessageMainResponse(
      chatId,
      reply.id,
      [],
      [{ type: "raw", order: 1, content: answer.slice(0, length) }],
    );
  // The loop can stop short of the end: for the 15 characters of "A conversation." it sends 1, 4,
  // 7, 10 and 13. This update sends the full text.
  await chats().updateMessageMainResponse(chatId, reply.id, [], [{ type: "raw", order: 1, content: answer }]);
  await chats().finalizeAssistantMessage(chatId, reply.id, { stopReason: "response_finish" });
  chats().endTurn(chatId, token);
  return { user, reply };
}

it("holds two turns with an edited question, and finds them again as they were", async () => {
  const storage = getChatStorage(project.path);
  const chatId = await storage.createChat("My own title");
  const first = await runTurn(chatId, "What is it?", "A conversation.");
  // admitted only once the first turn has been released with all its writes
  await runTurn(chatId, "And then?", "It goes on.");

  // The edit keeps the message's id, so the next reply becomes a second child of the same question
  // and no new user message is added.
  await chats().updateUserMessage(chatId, first.user.id, { text: "What was it?" });
  const token = await admit(chatId, "What was it?");
  const second = await chats().addAssistantStub(chatId, { streamJobId: token, parentId: first.user.id });
  await chats().finalizeAssistantMessage(chatId, second.id, { stopReason: "user_stop" });
  chats().endTurn(chatId, token);
  // The new branch shows only the question and its stopped reply. The second turn hangs below the
  // first reply and is out of sight until cycleBranch goes back to it, which makes four messages.
  expect(chats().getVisibleMessageIds(chatId)).toEqual([first.user.id, second.id]);
  await chats().cycleBranch(chatId, first.user.id, "prev");
  expect(chats().getVisibleMessageIds(chatId)).toHaveLength(4);
  // Pending writes must be stored before the purge, or the chat read back could lack some of them.
  await chatPersistence.flushSessionWrites(chatId);

  const before = chats().getMessages(chatId);
  const path = chats().getVisibleMessageIds(chatId);
  // Drops the session from the store, so the comparisons below are with what was read back from
  // storage and not with what was still in memory.
  chats().purgeSession(chatId);
  chats().setSessionProject(chatId, project.path);
  await chats().ensureSessionHydrated(chatId);
  expect(chats().getMessages(chatId)).toEqual(before);
  expect(chats().getVisibleMessageIds(chatId)).toEqual(path);
  // The parts were sent with the type "raw" and come back as a single "raw_text" part, without the
  // order.
  expect(textOf(chatId, first.reply.id)).toEqual([{ type: "raw_text", content: "A conversation." }]);
  // The question now reads "What was it?", but asked for together with the first reply it gives
  // the wording which that reply answered.
  expect(chats().getUserMessageText(before[0], first.reply.id)).toBe("What is it?");
  expect(await storage.getChatMetadata(chatId)).toMatchObject({ title: "My own title" });
});

it("keeps what an earlier question was about when its reply was empty", async () => {
  const chatId = await getChatStorage(project.path).createChat("Chat");
  const { reply } = await runTurn(chatId, "One", "1");
  const token = await admit(chatId, "Two");
  const user = await chats().addUserMessage(chatId, { text: "Two" });
  const empty = await chats().addAssistantStub(chatId, { streamJobId: token, parentId: user.id });
  // No update was sent for this reply, so it counts as empty and is discarded. Its question was
  // already added by then.
  expect(await chats().discardEmptyAssistantMessage(chatId, empty.id)).toBe(true);
  chats().endTurn(chatId, token);
  await runTurn(chatId, "Three", "3");
  // The next question must still continue from the first reply, rather than start a path of its
  // own without it.
  expect(chats().getVisibleMessageIds(chatId)).toContain(reply.id);
  // One and Three with their answers make four. The question Two, left without a reply, would be a
  // fifth if it were still on the path.
  expect(chats().getVisibleMessageIds(chatId)).toHaveLength(4);
});
