// @vitest-environment happy-dom
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type {
  ModelPreset,
  ModelProvider,
  ProviderMessage,
  ResponseContentItem,
  ToolPayload,
} from "../contract";
import { createBridge } from "../window/bridge";
import { withHistoryCopies } from "../window/bridge/historyCopies";
import { connectChat, streamRegistry, useChatStore } from "../window/chat";
import {
  connectContext,
  contextForChat,
  createChatTurnReservation,
  isDesktopSubmissionCancelled,
  PromptBuilder,
  runHousekeepingCompaction,
  sentMessages,
  startLLMRequest,
  steerableStreamMeta,
  steerQueuedIntoTurn,
  takeAppliedInjections,
} from "../window/context";
import { useGlobalStore } from "../window/core";
import { practicePreset } from "./support/agentRun";
import { createHostTransport } from "./support/hostTransport";
import type { ScriptedProvider, SeenRequest } from "./support/provider";
import type { SocketClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";
import { waitsForFile } from "./support/toolSteps";

/** The window's own way to a model, from the stored chat to the provider and back. */

const chatId = "long-chat";
/**
 * Taken off the store once, yet each call returns the state of that moment.
 */
const { getState } = useChatStore;
let testbed: Testbed;
let project: Testbed["project"];
let provider: ScriptedProvider;
let client: SocketClient;

beforeEach(async () => {
  testbed = await openTestbed();
  ({ project, provider, client } = testbed);
  const transport = withHistoryCopies(createHostTransport(client));
  // Puts the bridge on the happy-dom window, where `turn` later finds `window.hostAPI`. It has to
  // be there before a turn is prepared.
  Object.assign(window, createBridge(transport, { isDictationWindow: false, isExecutorWindow: false }));
  connectChat.some(contextForChat);
  connectContext.some({
    editOutcome: () => undefined,
    prepareLocalEngine: () => {},
  });
  await client.request("chat:create-chat", project.path, "Chat", chatId);
  // The store is a module singleton and outlives a test, while the chat id stays the same. Without
  // the purge, messages of the previous test would be part of the next one's history.
  getState().purgeSession(chatId);
  getState().ensureSessionInitialized(chatId);
  getState().setSessionProject(chatId, project.path);
  useGlobalStore.setState({ providers: [practiceProvider] });
});
afterEach(() => testbed.close());

const practiceProvider: ModelProvider = {
  id: practicePreset.provider_id,
  name: practicePreset.provider,
  apiEndpoint: practicePreset.apiEndpoint,
  apiKey: "practice-key",
  models: [{ id: "practice-small", name: "practice-small", max_tokens: 24_000, max_completion_tokens: 4000 }],
};
/**
 * Empty for a chat the store has no messages of.
 */
const stored = () => getState()._messagesBySession.get(chatId) ?? [];
const system: ProviderMessage = { role: "system", content: "You are a practice agent." };

/**
 * How a turn ended: `error` is what the stream reported last, undefined if nothing went wrong, and
 * `replyId` names the stored reply, which exists in either case.
 */
interface TurnEnd {
  error?: unknown;
  replyId: string;
}

/** One turn as the engine runs it, without its care for failures. */
async function turn(text: string, modelPreset: ModelPreset = practicePreset): Promise<TurnEnd> {
  // One token ties the turn together: the host's preparation, the stub, the request, the stream's
  // registration and the end of the turn all carry it.
  const token = getState().beginTurn(chatId);
  const reservation = { chatId, token, prompt: text, cwd: project.path };
  // The host's snapshot goes in before the new question, which is then added on top of it.
  getState().acceptConversationSnapshot(chatId, await window.hostAPI.prepareChatTurn(reservation));
  const question = await getState().addUserMessage(chatId, { text });
  // The stub comes before the history is built, because its id tells the builder which reply is
  // still being written.
  const { id: replyId } = await getState().addAssistantStub(chatId, {
    streamJobId: token,
    parentId: question.id,
  });
  const messages = await PromptBuilder.buildChatHistory(stored(), null, project.path, chatId, null, {
    activeAssistantMessageId: replyId,
  });

  const segments: ResponseContentItem[] = [];
  // Gathers what the events of one call bring, so a result that doesn't repeat the tool's name
  // still gets it from an earlier event. Where both have a field, the later one wins.
  const calls = new Map<string, ToolPayload>();
  const handle = await startLLMRequest({
    requestId: token,
    modelPreset,
    messages: [system, ...messages],
    chatId,
    projectDir: project.path,
    assistantMsgId: replyId,
    preparationToken: token,
    permissionMode: 4,
    onToolEvent: ({ type, payload }) => {
      const toolCallId = String(payload.toolCallId);
      const known = { ...calls.get(toolCallId), ...payload };
      calls.set(toolCallId, known);
      if (type !== "result") return;
      const toolName = String(known.name);
      segments.push({
        type: "tool_event",
        content: { eventType: type, toolCallId, toolName, payload: known, timestamp: new Date() },
      });
    },
  });
  let error: unknown;
  // Kept rather than thrown, so the steps below still store what had arrived and end the turn.
  handle.onError((reported) => {
    error = reported;
  });
  handle.onUserInjectionApplied((ids) => takeAppliedInjections(token, ids));
  // Text that follows text joins the last segment; after a tool event a new one begins. "Half", "
  // a sen" is thus one segment, and the stored reply keeps the order in which text and tool
  // results came. Deltas of other types, such as reasoning, aren't stored.
  handle.onDelta((deltas) => {
    for (const { type, text } of deltas) {
      const last = segments.at(-1);
      if (type !== "content") continue;
      if (last?.type === "raw_text") last.content += text;
      else segments.push({ type: "raw_text", content: text });
    }
  });
  // The registration makes the running turn one that queued messages can be steered into.
  streamRegistry.register({
    requestId: token,
    sessionId: chatId,
    messageId: replyId,
    meta: steerableStreamMeta(chatId),
  });
  await handle.response();
  streamRegistry.update(token, { status: "completed" });
  // The content is stored before the message is finalized, and the turn is ended last, so that the
  // next one starts from a complete reply.
  await getState().replaceAssistantResponseContent(chatId, replyId, segments);
  await getState().finalizeAssistantMessage(chatId, replyId, {
    stopReason: error ? "error" : "response_finish",
  });
  getState().endTurn(chatId, token);
  return { error, replyId };
}

/**
 * These presets differ from the practice one in provider and endpoint, which is enough to make the
 * window speak another protocol, as the first test checks.
 */
const anthropic: ModelPreset = {
  ...practicePreset,
  provider_id: "1",
  provider: "Anthropic",
  apiEndpoint: "https://api.anthropic.example/v1",
  capabilities: { supportsReasoning: true },
};
const google: ModelPreset = {
  ...practicePreset,
  provider_id: "03",
  provider: "Google",
  model: "gemini-3-pro",
  apiEndpoint: "https://google.example/v1beta",
};
const openai: ModelPreset = {
  ...practicePreset,
  provider_id: "2",
  provider: "OpenAI",
  apiEndpoint: "https://api.openai.example/v1",
};

/**
 * Leaves out `texts`, whose words would otherwise be found next to those of the message itself and
 * upset a count of occurrences.
 */
const wordsOf = ({ messages }: SeenRequest): string =>
  JSON.stringify(messages.map(({ texts: _, ...message }) => message));

it("goes on with another provider in the middle of a chat", async () => {
  const write = (name: string) => ({
    call: "Write",
    input: { file_path: name, content: `${name}\n`, what: "x", why: "y" },
  });
  // A turn with tools takes two requests: one answered with the calls, one that returns their
  // results and gets the closing text. Five turns thus make the ten requests expected below.
  provider.next({ reasoning: "Hm." }, "I'll write.", write("a.txt"), {
    call: "Glob",
    input: { pattern: "*" },
  });
  provider.next("Written.");
  await turn("Write a file", anthropic);
  provider.next(
    { call: "Read", input: { file_path: "a.txt" } },
    { call: "Read", input: { file_path: "gone.txt" } },
  );
  provider.next("It says a.txt.");
  await turn("Read it", google);
  // Anthropic comes again at the end, so it has to read a history that now holds the calls and
  // results of three other protocols.
  for (const preset of [openai, practicePreset, anthropic]) {
    provider.next({ call: "Bash", input: { command: "cat a.txt", description: "Show" } });
    provider.next("Done.");
    expect((await turn("Show it", preset)).error).toBeUndefined();
  }
  expect(provider.requests.map(({ protocol }) => protocol)).toEqual([
    ...Array(2).fill("anthropic-messages"),
    ...Array(2).fill("google"),
    ...Array(2).fill("openai-responses"),
    ...Array(2).fill("openai-chat-completions"),
    ...Array(2).fill("anthropic-messages"),
  ]);
  // Index 8 is the first request of the fifth turn, and must hold the words of the turns before it
  // in their order.
  expect(wordsOf(provider.requests[8])).toMatch(/Write a file.*Written\..*It says a\.txt\..*Done\./s);
});

it("goes on after a provider broke off in mid-sentence, with what it had said", async () => {
  provider.next({ call: "Bash", input: { command: "echo out", description: "Print" } });
  // The stream breaks off inside the arguments of a call, so there is half a sentence to keep and
  // a call that can't be run.
  provider.next("Half a sen", { call: "Bash", input: '{"command": "ec' }, { breakOff: true });
  // The request that follows the break is refused, and this is the error the turn ends with.
  provider.next({ refuse: 401, message: "Bad key" });
  const { error, replyId } = await turn("Talk");
  expect(error).toMatch(/Bad key/);
  expect(JSON.stringify(getState().getMessage(chatId, replyId))).toContain("Half a sen");
  provider.next("Where was I?");
  expect((await turn("Go on", anthropic)).error).toBeUndefined();
  // Requests 0 to 2 belong to the failed turn; index 3 opens the next one, with another provider.
  expect(wordsOf(provider.requests[3])).toMatch(/echo out.*Half a sen.*Go on/s);
});

/** A chat that has written files and talked far more than a small model can read. */
async function talkForLong(): Promise<void> {
  // A turn writes a file of 17,600 characters and answers with about 18,000 more. Eight make some
  // 285,000, or roughly 81,000 tokens at 3.5 characters each, against a window of 20,000.
  for (let index = 0; index < 8; index++) {
    const name = `chapter-${index}.md`;
    const content = `Text of ${name}. `.repeat(800);
    provider.next({ call: "Write", input: { file_path: name, content, what: "x", why: "y" } });
    provider.next(`Chapter ${index} is written. ${"It is long. ".repeat(1500)}`);
    await turn(`Write chapter ${index}`);
  }
}

const small: ModelPreset = {
  ...practicePreset,
  model_id: "practice-small",
  model: "practice-small",
  // 20,000 for the chat, and room for the tools beside it
  max_tokens: 36_000,
  max_completion_tokens: 4000,
};
/**
 * Tells a request for a summary by the wording of its system prompt, so it can be answered apart
 * from the queued rounds.
 */
const isSummaryRequest = ({ system }: SeenRequest): boolean => system.includes("session summarizer");
/**
 * Compacts the chat up to its last two turns and names the latest reply as target, or an empty id
 * if there is none yet.
 */
const housekeep = async () =>
  runHousekeepingCompaction({
    sessionId: chatId,
    projectPath: project.path,
    label: "test",
    reason: "over-budget",
    preserveTailTurns: 2,
    targetMessageId: stored().findLast(({ isUser }) => !isUser)?.id ?? "",
    usableWindow: 20_000,
  });

it("keeps a chat going that outgrew the model", { timeout: 120_000 }, async () => {
  await talkForLong();
  const shown = getState().getVisibleMessageIds(chatId);
  // Eight turns with a question and a reply each.
  expect(shown).toHaveLength(16);
  provider.whenever(isSummaryRequest, ["## CURRENT STATE\nEight chapters exist."]);
  getState().updateChatState({ mainModelPreset: small }, chatId);
  expect(await housekeep()).toMatchObject({ applied: true });
  // Compaction changes what the model is sent; the user still sees the same 16 messages.
  expect(getState().getVisibleMessageIds(chatId)).toEqual(shown);

  provider.next("Which one next?");
  expect((await turn("What do we have?", small)).error).toBeUndefined();
  const sent = wordsOf(provider.requests.at(-1) as SeenRequest);
  // 87,500 characters at most, where the whole chat has more than three times as many.
  expect(sent.length).toBeLessThan(25_000 * 3.5);
  expect(sent).toContain("Eight chapters exist.");
  // With the last two of eight turns preserved, chapters 0 to 5 fall to the summary, which lists
  // their files as one range. The call that wrote chapter 7 is still sent as it was.
  expect(sent).toContain("- created: `chapter-{0..5}.md`");
  expect(sent).toContain('"file_path":"chapter-7.md"');
  // The user's own words survive even from the oldest compacted turn.
  expect(sent).toContain("Write chapter 0");
  expect(sent).toContain("Write chapter 7");
  expect(sent).toContain("What do we have?");
});

it("gives the model a message that was typed during a turn exactly once", async () => {
  // The command waits for the file "go", which holds the turn open until the message has been
  // steered in.
  provider.next({ call: "Bash", input: { command: waitsForFile("go"), description: "Wait" } });
  provider.next("It is blue now.");
  const running = turn("Paint it");
  await vi.waitFor(() => expect(provider.requests).toHaveLength(1));
  const reservation = createChatTurnReservation(
    { chatId, cwd: project.path, prompt: "Blue!" },
    window.hostAPI,
  );
  const steerable = { text: "Blue!", images: [], attachments: [] };
  // Filed under its token first, since steering is given nothing but the chat and the token.
  sentMessages.set(reservation.token, { chatId, steerable });
  // Tried again until the turn takes the message; the returned tokens are those it accepted.
  await vi.waitFor(async () =>
    expect(await steerQueuedIntoTurn(chatId, [reservation.token])).toEqual([reservation.token]),
  );
  // Only now may the command finish, so that the request after it carries the message along with
  // the result.
  await writeFile(join(project.path, "go"), "");
  expect((await running).error).toBeUndefined();
  // The message needs no turn of its own any more, so its reservation ends as cancelled. The catch
  // turns that rejection into a value to look at.
  const outcome = await reservation.snapshot.catch((error) => error);
  expect(isDesktopSubmissionCancelled(outcome)).toBe(true);
  // Two pieces mean a single occurrence. Together with the count of two requests below, this shows
  // that the message was neither repeated nor sent again in a turn of its own.
  expect(wordsOf(provider.requests[1]).split("Blue!")).toHaveLength(2);
  expect(provider.requests).toHaveLength(2);
});
