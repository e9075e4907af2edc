// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { AssistantMessageData, ChatMessage, UserMessageData } from "../../../contract";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { collectEvictedToolCallIds } from "../messages/evictionMarks";
import { connectChat } from "../needs";
import { chatPersistence } from "../persistence/chatPersistence";
import { answerChats, message } from "../testing/fakeChatHost";
import { chatStore } from "./chatStore";
import { registerTurnReleaseHold } from "./turnRelease";

const PROJECT = "/work/app";
/**
 * One transport and one host serve all tests here, so what they hold outlives a test. Tests stay
 * apart because each works in a chat with a fresh id and the list of sent messages is emptied
 * first.
 */
const transport = createFakeTransport();
const host = answerChats(transport);
const chats = () => chatStore.getState();
const sent = (channel: string) => transport.sent.filter(([name]) => name === channel);
/**
 * Reads the host's copy and not the window's, so an expectation on it shows that a change was
 * really stored. The cast hides the undefined value of an unknown id, on which `replyData` then
 * throws.
 */
const stored = (messageId: string) =>
  host.historyOf(chatId).messages.find(({ id }) => id === messageId) as ChatMessage;
const replyData = (messageId: string) => stored(messageId).messageData as AssistantMessageData;

let chatId: string;
beforeEach(() => {
  vi.useFakeTimers();
  Object.assign(window, createBridge(transport, { isDictationWindow: false, isExecutorWindow: false }));
  transport.sent.length = 0;
  chatId = crypto.randomUUID();
  chats().setCurrentPath(PROJECT);
  chats().ensureSessionInitialized(chatId);
  chats().setSessionProject(chatId, PROJECT);
});
afterEach(() => {
  chats().purgeSession(chatId);
  vi.useRealTimers();
});

/**
 * Leaves a chat with a user message, a reply stub below it and a running turn. The host's snapshot
 * is accepted before the first message is added, because a chat that hasn't been loaded refuses to
 * change its messages with CHAT_HISTORY_NOT_HYDRATED.
 */
async function startTurn(text = "Hello") {
  const token = chats().beginTurn(chatId, {}, "reserved-token");
  chats().acceptConversationSnapshot(chatId, host.historyOf(chatId));
  const user = await chats().addUserMessage(chatId, { text });
  const reply = await chats().addAssistantStub(chatId, { streamJobId: "job", parentId: user.id });
  return { token, user, reply };
}
const raw = (content: string) => ({ type: "raw" as const, order: 1, content });
/**
 * Takes the whole text so far and not just the added part: "a", "ab" and "abc" end as "abc".
 */
const stream = (replyId: string, text: string) =>
  chats().updateMessageMainResponse(chatId, replyId, [], [raw(text)]);

describe("a turn", () => {
  it("streams a reply, stores it in few commits, and releases the turn after the last of them", async () => {
    const { token, reply } = await startTurn();
    for (const text of ["a", "ab", "abc"]) {
      await stream(reply.id, text);
      await vi.advanceTimersByTimeAsync(900);
    }
    // The texts arrive at 0, 900 and 1800 ms, and the clock now stands at 2700 ms. A single commit
    // that already contains "abc" shows that updates are gathered instead of being sent one by
    // one.
    expect(sent("chat:commit-conversation-history")).toHaveLength(1);
    expect(replyData(reply.id).responseContent).toEqual([{ type: "raw_text", content: "abc" }]);

    await stream(reply.id, "abcd");
    await chats().finalizeAssistantMessage(chatId, reply.id, {
      stopReason: "response_finish",
      stopContext: { cost: 0.5, usage: { promptTokens: 3, completionTokens: 4, lastRoundPromptTokens: 0 } },
    });
    // Text that arrives after the reply was finalised must still be stored, without undoing the
    // stop reason, cost and usage.
    await stream(reply.id, "abcde");
    expect(chats().endTurn(chatId, token)).toBe(true);
    await vi.runAllTimersAsync();

    expect(replyData(reply.id)).toMatchObject({
      responseContent: [{ type: "raw_text", content: "abcde" }],
      stopReason: "response_finish",
      cost: { amount: 0.5, isEstimation: false },
      usage: { promptTokens: 3, completionTokens: 4 },
    });
    // The release is the very last message, so the commit with "abcde" went out before it. It has
    // no fourth value, while a turn whose text couldn't be stored adds `true`.
    expect(transport.sent.at(-1)).toEqual(["chat:release-turn", chatId, "reserved-token"]);
    expect(chats().generatingSessionIds).not.toContain(chatId);
  });

  it("ends only for its own token, and releases a stale one all the same", async () => {
    const { token } = await startTurn();
    const next = chats().beginTurn(chatId);
    expect(chats().endTurn(chatId, token)).toBe(false);
    expect(chats().getChatStateBySession(chatId)).toMatchObject({ isGenerating: true, turnToken: next });
    await vi.runAllTimersAsync();
    expect(sent("chat:release-turn")).toEqual([["chat:release-turn", chatId, token]]);
    // A null token ends whichever turn is running. No release follows for it, so the count stays
    // at the one for the stale token.
    expect(chats().endTurn(chatId, null)).toBe(true);
    await vi.runAllTimersAsync();
    expect(sent("chat:release-turn")).toHaveLength(1);
  });

  it("is released with a mark when its last text couldn't be stored, and the chat shows the failure", async () => {
    const { token, reply } = await startTurn();
    // Changes the reply behind the window's back: the host now holds "?", which the window never
    // received. The text that is streamed next can't be stored over it, and the release has to say
    // so.
    host.change(chatId, (held) =>
      held.id === reply.id
        ? {
            ...held,
            messageData: { ...held.messageData, responseContent: [{ type: "raw_text", content: "?" }] },
          }
        : held,
    );
    await stream(reply.id, "never stored");
    chats().endTurn(chatId, token);
    await vi.runAllTimersAsync();
    expect(transport.sent.at(-1)).toEqual(["chat:release-turn", chatId, token, true]);
    expect(chats().errorSessionIds).toContain(chatId);
  });

  it("waits 15 s at most for what still belongs to it", async () => {
    const { token } = await startTurn();
    // This promise never settles, so only the time limit can release the turn. The checks stand on
    // either side of it: nothing is sent at 14,900 ms, and the release is there at 15,100 ms.
    registerTurnReleaseHold(token, new Promise(() => {}));
    chats().endTurn(chatId, token);
    await vi.advanceTimersByTimeAsync(14_900);
    expect(sent("chat:release-turn")).toHaveLength(0);
    await vi.advanceTimersByTimeAsync(200);
    expect(sent("chat:release-turn")).toHaveLength(1);
  });
});

describe("streamed text survives", () => {
  it("a message that is steered into the turn", async () => {
    const { reply } = await startTurn();
    await stream(reply.id, "so far");
    // The clock hasn't moved since "so far" was streamed, so the window is ahead of any timed
    // save. Adding a message mustn't put the older reply back.
    await chats().addUserMessage(chatId, { text: "And this", parentId: reply.id, continuesTurn: true });
    const data = chats().getMessage(chatId, reply.id)?.messageData as AssistantMessageData;
    expect(data.responseContent).toEqual([{ type: "raw_text", content: "so far" }]);
    await stream(reply.id, "so far and on");
    await chatPersistence.flushSessionWrites(chatId);
    expect(replyData(reply.id).responseContent).toEqual([{ type: "raw_text", content: "so far and on" }]);
  });

  it("a restore of the chat", async () => {
    const { reply } = await startTurn();
    await stream(reply.id, "newer than stored");
    await chats()._restoreChatMessages(chatId);
    const data = chats().getMessage(chatId, reply.id)?.messageData as AssistantMessageData;
    expect(data.responseContent).toEqual([{ type: "raw_text", content: "newer than stored" }]);
  });
});

describe("a snapshot from the host", () => {
  const first = message("a", null, { children_id: ["b"] });
  const second = message("b", "a", { isUser: false });
  // Clones the messages so that each snapshot brings new objects. Otherwise the identity check
  // below would pass even if the store replaced every message it holds.
  const accept = (revision: number, ...messages: ChatMessage[]) =>
    chats().acceptConversationSnapshot(chatId, {
      messages: structuredClone(messages),
      activeBranchPath: messages.map(({ id }) => id),
      revision,
    });

  it("replaces what is older or as old, and nothing that is newer", () => {
    accept(5, first);
    // Revision 4 is below the held 5, so its extra message "b" is ignored. The next snapshot has
    // revision 5 again and is accepted, which makes "b" visible.
    accept(4, first, second);
    expect(chats().getVisibleMessageIds(chatId)).toEqual(["a"]);
    accept(5, first, second);
    expect(chats().getVisibleMessageIds(chatId)).toEqual(["a", "b"]);
    expect(chats().getBranchSelections(chatId)).toEqual({ a: "b" });
  });

  it("leaves unchanged messages the objects they were", () => {
    accept(1, first, second);
    const held = chats().getMessage(chatId, "a");
    accept(2, first, message("b", "a", { isUser: false, text: "other" }));
    expect(chats().getMessage(chatId, "a")).toBe(held);
    expect(chats().getMessage(chatId, "b")).not.toEqual(second);
  });
});

describe("user messages", () => {
  it("keep the texts that their replies were made from when they are edited", async () => {
    const { user, reply } = await startTurn("First");
    await chats().setUserMessageLlmTextOverride(chatId, user.id, "Reminder\n\nFirst");
    await chats().updateUserMessage(chatId, user.id, { text: "Second" });
    const { variants } = stored(user.id).messageData as UserMessageData;
    // The override was written for "First", so it moves with that text to the variant under the
    // reply's id. The original now holds "Second" and must not inherit it.
    expect(variants.original).not.toHaveProperty("llmTextOverride");
    expect(variants.original.text).toBe("Second");
    expect(variants[reply.id]).toMatchObject({
      text: "First",
      llmTextOverride: "Reminder\n\nFirst",
      isDefault: false,
    });
  });

  it("aren't changed in a chat that hasn't been loaded", async () => {
    chats().setMessages(chatId, [message("a", null)]);
    await expect(chats().updateUserMessage(chatId, "a", { text: "x" })).rejects.toThrow(
      "CHAT_HISTORY_NOT_HYDRATED",
    );
    expect(chats().getUserMessageText(chats().getMessage(chatId, "a") as ChatMessage)).toBe("a");
  });
});

describe("an empty reply", () => {
  it("goes, and the reply before it carries its cost", async () => {
    const { reply } = await startTurn();
    // The chat is now user, reply, user, and the empty reply comes last. The search for a receiver
    // starts at the empty reply's parent, passes both user messages if it must, and here stops at
    // the first reply. That one gets a cost of 0 + 2 and 7 + 0 prompt tokens.
    const user = await chats().addUserMessage(chatId, { text: "More" });
    const empty = await chats().addAssistantStub(chatId, { streamJobId: "job", parentId: user.id });
    expect(await chats().discardEmptyAssistantMessage(chatId, empty.id, { cost: 2, promptTokens: 7 })).toBe(
      true,
    );
    expect(chats().getVisibleLeafMessageId(chatId)).toBe(user.id);
    expect(host.historyOf(chatId).activeBranchPath.at(-1)).toBe(user.id);
    expect(stored(user.id).children_id).toEqual([]);
    expect(replyData(reply.id)).toMatchObject({
      discardedCost: 2,
      discardedTokens: { promptTokens: 7, completionTokens: 0 },
    });
  });

  it("stays when its cost would get lost", async () => {
    const { reply } = await startTurn();
    // Only a user message stands above this reply, so nothing could take over a cost of 1. With a
    // cost of 0 there is nothing to lose, and the reply goes.
    expect(await chats().discardEmptyAssistantMessage(chatId, reply.id, { cost: 1 })).toBe(false);
    expect(await chats().discardEmptyAssistantMessage(chatId, reply.id, { cost: 0 })).toBe(true);
  });
});

it("marks the results that left the prompt, in whichever reply they stand", async () => {
  connectChat.some({ extractImagesFromToolResult: () => [] });
  const { user, reply } = await startTurn();
  const result = (toolCallId: string) => ({ type: "result" as const, payload: { name: "Read", toolCallId } });
  await chats().updateMessageToolEvents(chatId, reply.id, ["a", "b", "c"].map(result));
  const other = await chats().addAssistantStub(chatId, { streamJobId: "job", parentId: user.id });
  await chats().updateMessageToolEvents(chatId, other.id, ["d"].map(result));
  // The hint names the first reply, yet "d" is found in the other one. Three ids are asked for and
  // "x" stands nowhere, so 3 - 1 = 2 matched.
  expect(await chats().markToolResultsEvicted(chatId, reply.id, ["a", "d", "x"])).toEqual({
    matched: 2,
    unmatched: ["x"],
  });
  expect([reply, other].map(({ id }) => [...collectEvictedToolCallIds(replyData(id))])).toEqual([
    ["a"],
    ["d"],
  ]);
});

it("steps through the replies to a message and stores which one is shown", async () => {
  const { user, reply } = await startTurn();
  const second = await chats().addAssistantStub(chatId, { streamJobId: "job", parentId: user.id });
  transport.answer("chat:build-active-branch-path", (_project, _chat, selections: Record<string, string>) => [
    user.id,
    selections[user.id],
  ]);
  expect(chats().getVisibleMessageIds(chatId)).toEqual([user.id, second.id]);
  // The second of two replies is shown, so "next" wraps round to the first. From there, "prev"
  // wraps back to the second.
  await chats().cycleBranch(chatId, user.id, "next");
  expect(chats().getVisibleMessageIds(chatId)).toEqual([user.id, reply.id]);
  expect(host.historyOf(chatId).activeBranchPath).toEqual([user.id, reply.id]);
  await chats().cycleBranch(chatId, user.id, "prev");
  expect(host.historyOf(chatId).activeBranchPath).toEqual([user.id, second.id]);

  // after a step that the host couldn't store, the next one starts from the reply that is shown
  transport.answer("chat:save-branch-selections", () => {
    throw new Error("The disk is full.");
  });
  await chats().cycleBranch(chatId, user.id, "next");
  expect(chats().getVisibleMessageIds(chatId)).toEqual([user.id, second.id]);
  transport.answer("chat:save-branch-selections", () => true);
  await chats().cycleBranch(chatId, user.id, "next");
  expect(chats().getVisibleMessageIds(chatId)).toEqual([user.id, reply.id]);

  // a second click counts too if the host answers it only after it has stored the first step
  await chats().addAssistantStub(chatId, { streamJobId: "job", parentId: user.id });
  let waitMs = 0;
  transport.answer("chat:save-branch-selections", async () => {
    // `waitMs` is read when a request comes in, so a request made after the rise to 100 is
    // answered later than one made before it.
    await new Promise((resolve) => setTimeout(resolve, waitMs));
    return true;
  });
  const first = chats().cycleBranch(chatId, user.id, "next");
  waitMs = 100;
  const next = chats().cycleBranch(chatId, user.id, "next");
  await vi.runAllTimersAsync();
  await Promise.all([first, next]);
  // The third reply was shown when both clicks came. Two steps lead from the third to the first
  // and on to the second. Had the second click started from the third again, the first would be
  // shown.
  expect(chats().getVisibleMessageIds(chatId)).toEqual([user.id, second.id]);
});

it("keeps a chat without a tab as long as it generates", async () => {
  const { token, reply } = await startTurn();
  // The empty set lists no chat with a tab. This one stays because its turn is running, and the
  // same call after the turn has ended drops its state.
  chats().ensureSessionsSynced(new Set(), PROJECT);
  await stream(reply.id, "still here");
  chats().endTurn(chatId, token);
  await vi.runAllTimersAsync();
  expect(replyData(reply.id).responseContent).toEqual([{ type: "raw_text", content: "still here" }]);
  chats().ensureSessionsSynced(new Set(), PROJECT);
  expect(chats().getChatStateBySession(chatId)).toBeNull();
});
