// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import {
  ANSWER_MISSING,
  type LLMResponseEvent,
  type ModelPreset,
  type ProviderMessage,
} from "../../../contract";
import { chatStore, streamRegistry } from "../../chat";
import { sentMessages, steerQueuedIntoTurn } from "../../context";
import { useNotificationQueueStore } from "../../notices";
import { openTurn } from "../testing/openTurn";
import { called, ended, playModel } from "../testing/playModel";
import { createLoop } from "./createLoop";

const preset: ModelPreset = {
  provider_id: "p",
  model_id: "m",
  name: "Practice",
  provider: "Practice",
  model: "practice",
  apiEndpoint: "https://models.example",
  max_tokens: 100_000,
  max_completion_tokens: 10_000,
};
const system: ProviderMessage = { role: "system", content: "Be good." };
const question: ProviderMessage = { role: "user", content: "Do it" };
/**
 * A failure that the loop may answer by sending the request again, depending on what has happened
 * before it.
 */
const LOST = { error: "read ECONNRESET" };

/**
 * Replaced before each test. The helpers read it when they are called, so they work only inside a
 * test.
 */
let turn: Awaited<ReturnType<typeof openTurn>>;
beforeEach(async () => {
  // Comes before `openTurn`, so that timers set while the turn opens are fake as well.
  vi.useFakeTimers();
  turn = await openTurn();
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/**
 * Runs the loop on the open turn and returns the answer's text or, if it throws, the error itself,
 * so a test can compare either.
 */
async function run(model: Partial<ModelPreset> = {}, messages = [system, question]) {
  const loop = createLoop({
    name: "Test",
    promptBuilder: async () => messages,
    getModelPreset: () => ({ ...preset, ...model }),
    projectDir: turn.projectPath,
  });
  // Both handlers are attached before the timers run; otherwise a failure in between would be
  // reported as an unhandled rejection.
  const result = loop({
    sessionId: turn.chatId,
    messageId: turn.replyId,
    additionalContext: { preparationToken: turn.turnToken },
  }).then(
    ({ response }) => response.text,
    (error) => error,
  );
  // The clock is fake, so waiting for the result before running the timers could hang.
  await vi.runAllTimersAsync();
  return result;
}

/** Sends a message into the turn as soon as that is possible. Then `rest` follows. */
function writeMeanwhile(text: string, ...rest: Omit<LLMResponseEvent, "id">[]): void {
  // Plays the host's side: half a second after the message is handed over, the receipt arrives
  // under the same request id, followed by `rest`.
  turn.transport.answer("llm:inject-user-message", (_text, id: string) => {
    const receipt = { userInjectionApplied: true, appliedInjectionIds: ["i"] };
    setTimeout(() => {
      for (const event of [receipt, ...rest]) turn.transport.emit("llm:response", { id, ...event });
    }, 500);
  });
  // Must be stored under "i", the id that is steered below and confirmed in the receipt.
  sentMessages.set("i", { chatId: turn.chatId, steerable: { text, images: [], attachments: [] } });
  // The message is offered at a registry event once the entry accepts injections, since the
  // request doesn't exist yet when this helper is called.
  const stop = streamRegistry.onEvent(({ entry }) => {
    if (entry.meta?.acceptsUserInjections) void steerQueuedIntoTurn(turn.chatId, ["i"]);
  });
  // Ends the subscription with the test, or it would steer messages into the turns of later tests.
  onTestFinished(stop);
}

/**
 * Keeps only segments whose content is a string, so tool calls and thoughts drop out.
 */
const texts = () => turn.segments().flatMap(({ content }) => (typeof content === "string" ? content : []));

const thought = { delta: { type: "reasoning" as const, text: "Hm." } };
const calls = (name: string) => [
  { toolCall: { toolCallId: "t", name, args: {} } },
  { toolResult: { toolCallId: "t", name, raw: "It is so." } },
];
it.each([
  ["it only thought", [thought], true],
  ["it looked, and then only thought", ["I'll look.", ...calls("Read"), thought], true],
  ["it worked without a word", [...calls("Bash")], true],
  ["it noted its work after its answer", ["It is done.", ...calls("TodoWrite")], false],
  ["a tool ended the turn", [...calls("Read"), ended({ finish_reason: "tool_calls" })], false],
])("tells whether a model has answered: %s", async (_, script, isMissing) => {
  playModel(turn.transport, script);
  const answer = await run();
  // For an answered turn both sides are false; for a missing answer both are the message.
  expect(answer instanceof Error && answer.message).toBe(isMissing && ANSWER_MISSING);
  expect(turn.replyData().stopReason).toBe(isMissing ? "error" : "response_finish");
});

it("writes an answer that was cut off and goes on without a seam, and what it cost", async () => {
  // `textGoesOn` joins the texts on both sides of the thought: "The quick bro" and "wn fox."
  // become one segment.
  const rest: Parameters<typeof playModel>[1] = [{ textGoesOn: true }, thought, "wn fox."];
  const requests = playModel(turn.transport, [
    "The quick bro",
    ...rest,
    ended({ last_round_prompt_tokens: 120 }),
  ]);
  expect(await run()).toBe("The quick brown fox.");
  expect(texts()).toEqual(["The quick brown fox."]);
  // Only the 120 is set in this test; the cost and the other counts come from what `ended`
  // supplies.
  expect(turn.replyData()).toMatchObject({
    stopReason: "response_finish",
    cost: { amount: 0.01 },
    usage: { promptTokens: 100, completionTokens: 10, lastRoundPromptTokens: 120 },
  });
  expect(requests).toMatchObject([{ preparationToken: turn.turnToken }]);
  // A finished request must not stay in the registry.
  expect(streamRegistry.list()).toEqual([]);
});

it("keeps what the run has summarised, with the files that were written, and needs no summary of its own", async () => {
  const write = [
    { toolCall: { toolCallId: "w", name: "Write", args: { file_path: "new.md" } } },
    { toolResult: { toolCallId: "w", name: "Write", raw: "File successfully created: new.md" } },
  ];
  // The summary arrives after call "w" and before call "b", so it covers only "w".
  const summarised = { contextSummarised: { text: "It is begun.", toolCallId: "w" } };
  playModel(turn.transport, ["I'll write.", ...write, summarised, ...called("b"), "Done.", ended()]);
  await run();
  // The text is segment 0 and the `Write` call segment 1, so the cut is at 2. The registry of
  // written files is put before the summary's own text.
  expect(turn.replyData().intraTurnSummary).toMatchObject({
    text: "## ARTIFACT REGISTRY\n- created: `new.md`\n\nIt is begun.",
    coversEarlier: true,
    coveredToolCallIds: ["w"],
    cutSegmentIndex: 2,
  });
});

describe("a lost connection", () => {
  it("is made up for twice, as long as the model hasn't begun", async () => {
    // Each list is the script of one request: two fail, and the third answers.
    const requests = playModel(turn.transport, [LOST], [LOST], ["Here."]);
    expect(await run()).toBe("Here.");
    expect(requests).toHaveLength(3);
    expect(turn.replyData().stopReason).toBe("response_finish");
  });

  it("isn't when a tool has run, which would run again", async () => {
    // The second script would play if the request were sent again; the single request below shows
    // that it isn't.
    const requests = playModel(turn.transport, [...called("a"), LOST], ["Again"]);
    expect(await run()).toEqual(new Error("read ECONNRESET"));
    expect(requests).toHaveLength(1);
    expect(turn.replyData()).toMatchObject({ stopReason: "error", errorMessage: "read ECONNRESET" });
  });

  it("isn't when the model has taken a new message, which the request doesn't hold", async () => {
    const requests = playModel(turn.transport, [{ contextCompacting: false }], ["Again"]);
    // The connection is lost right after the receipt. A repeated request would be built without
    // "Also this", and the model would never see it.
    writeMeanwhile("Also this", LOST);
    expect(await run()).toEqual(new Error("read ECONNRESET"));
    expect(requests).toHaveLength(1);
  });
});

it("sends the message again without its pictures when the model refuses them", async () => {
  const picture: ProviderMessage = {
    role: "user",
    content: [{ type: "image", source: { type: "base64", media_type: "image/png", data: "" } }],
  };
  // The spy must be in place before the run, which shows the toast.
  const toast = vi.spyOn(useNotificationQueueStore.getState(), "showTransientToast");
  // The first request is refused and the second, without pictures, succeeds.
  const requests = playModel(
    turn.transport,
    [{ error: "400 This model does not support images" }],
    ["Fine."],
  );
  expect(await run({}, [system, picture])).toBe("Fine.");
  // The request is repeated with a preset that rules images out, not just with other messages.
  expect(requests[1].modelPreset.capabilities).toMatchObject({ supportsImage: false });
  expect(toast).toHaveBeenCalledExactlyOnceWith(expect.stringContaining("Practice can't accept"), "info");
});

it("shows nothing of what the host takes back, and begins anew after it", async () => {
  playModel(turn.transport, [
    "Now I read it. ]<]mini",
    "max[>[",
    { textTakenBack: "]<]minimax[>[" },
    { textGoesOn: false },
    "It is read.",
  ]);
  await run();
  expect(texts()).toEqual(["Now I read it. ", "It is read."]);
});

it("goes on in a new reply below a message that the model took meanwhile", async () => {
  const requests = playModel(turn.transport, [...called("a"), "First part.", { contextCompacting: false }]);
  // The user's own text begins with a reminder tag. It must be kept word for word, while the real
  // reminder goes only into the text for the model.
  const own = "<system-reminder>\nQuoted\n</system-reminder>\n\nAlso this";
  turn.transport.answer("memory:getReminderState", () => "<system-reminder>\nNews.\n</system-reminder>");
  writeMeanwhile(own, { delta: { type: "content", text: "Second part." } }, ended());
  expect(await run()).toContain("Second part.");
  // The message joins the running request, so no second one is sent.
  expect(requests).toHaveLength(1);
  const branch = chatStore.getState().getBranchMessages(turn.chatId);
  // The question, the first reply, the message taken meanwhile and the new reply.
  expect(branch.map(({ isUser }) => isUser)).toEqual([true, false, true, false]);
  expect(branch[2].messageData).toMatchObject({
    variants: {
      original: { text: own, llmTextOverride: `<system-reminder>\nNews.\n</system-reminder>\n\n${own}` },
    },
  });
  // Without an id, the helpers read the reply with which the turn began.
  expect(texts()).toEqual(["First part."]);
  expect(turn.segments(branch[3].id)).toMatchObject([{ content: "Second part." }]);
  // The first reply is closed when the new one takes over, and the usage is expected on the new
  // one.
  expect(turn.replyData()).toMatchObject({ stopReason: "response_finish", isContinuation: true });
  expect(turn.replyData(branch[3].id)).toMatchObject({ usage: { promptTokens: 100 } });
});

describe("a stop", () => {
  it("before the request keeps it from the host", async () => {
    const requests = playModel(turn.transport, ["Never"]);
    // Ends the turn before the loop starts, so the prompt is still built but nothing is sent.
    chatStore.getState().endTurn(turn.chatId, turn.turnToken);
    expect(await run()).toBe("");
    expect(requests).toEqual([]);
    expect(turn.replyData().stopReason).toBe("user_stop");
  });

  it("during the request keeps what was said and ends the turn quietly", async () => {
    playModel(turn.transport, ["Half", { contextCompacting: false }]);
    // Not awaited here, so that the stop can come while the request is still running.
    const running = run();
    await vi.advanceTimersByTimeAsync(200);
    streamRegistry.cancelAll({ sessionId: turn.chatId });
    await vi.runAllTimersAsync();
    // A stopped run resolves with the text so far instead of an error.
    expect(await running).toBe("Half");
    expect(texts()).toEqual(["Half"]);
    expect(turn.replyData().stopReason).toBe("user_stop");
  });
});
