// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import {
  type AssistantMessageData,
  type ChatMessage,
  type CompactMessageData,
  describeReview,
  type ResponseContentItem,
} from "../../../contract";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { useChatStore } from "../../chat";
import { answerChats } from "../../chat/testing/fakeChatHost";
import { buildChatHistory } from "../prompt/history/buildChatHistory";
import { answerModel, testPreset } from "../testing/answerModel";
import { openFakeHost } from "../testing/openFakeHost";
import { chatOf, compactNode, said, sized, summaryOf, used } from "../testing/replies";
import { CompactionService } from "./CompactionService";
import { evaluateIntraTurnGate } from "./intraTurn/intraTurnGate";
import { filesWrittenBy, mergeWrittenFiles } from "./registry/mergeArtifactRegistry";
import { runInterTurnCompaction } from "./runners/runInterTurnCompaction";
import { runIntraTurnCompaction } from "./runners/runIntraTurnCompaction";
import { stopCompacting } from "./runners/whileCompacting";
import { buildConversationSummaryBlock } from "./summaryText/conversationSummaryBlock";

/**
 * The preset is created once and shared, and no test changes it. Tests that need other limits call
 * testPreset with their own numbers.
 */
const preset = testPreset();
let host: ReturnType<typeof openFakeHost>;
let chats: ReturnType<typeof answerChats>;
// Several tests count the host's calls or the model's questions, so each one starts with a host of
// its own. The chat store isn't replaced here, which is why load purges a chat before it fills it.
beforeEach(() => {
  host = openFakeHost(createFakeTransport());
  chats = answerChats(host);
  useChatStore.getState().setCurrentPath("/work/app");
});

const reply = [said("Done.")];
/**
 * Gives two messages for each turn: talk(3) is Q0, reply, Q1, reply, Q2, reply, with the ids m1 to
 * m6. Questions have odd numbers and replies even ones, which is how to read the ids expected
 * below.
 */
const talk = (turns: number): ChatMessage[] =>
  chatOf(...Array.from({ length: turns }, (_, index) => [`Q${index}`, reply]).flat());
/**
 * Puts a chat into both the fake host and the store. The purge comes first, because the store
 * outlives a test and would still hold the chat "c" of the one before.
 */
const load = (messages: ChatMessage[], chatId = "c") => {
  useChatStore.getState().purgeSession(chatId);
  chats.seed(
    chatId,
    messages,
    messages.map(({ id }) => id),
  );
  useChatStore.getState().acceptConversationSnapshot(chatId, chats.historyOf(chatId));
};
/**
 * Reads the message from the store at each call, so an assertion sees what a run has saved and not
 * the object that the test passed in. The cast hides that the result is undefined if the message
 * is missing.
 */
const stored = (id: string) =>
  useChatStore.getState().getMessage("c", id)?.messageData as AssistantMessageData;

it("names a call once in the record of a summary, and its result only where there is one", () => {
  const entry = (args: object, result: string) => ({
    toolName: "Bash",
    toolCallId: "a",
    args: JSON.stringify(args),
    result,
  });
  // The first result already begins with the tool and its command. The record puts the call in
  // front of each result, so that beginning has to go, or "npm test" would stand there twice.
  const command = "npm test";
  const record = buildConversationSummaryBlock("What was.", [
    entry({ command }, `[Bash: ${command} — not shown: 1 KB, 9 lines omitted; full output: /o.txt]`),
    entry({ command }, "ok"),
  ]);
  // The slice takes the two lines that stand before the record's last two, one for each entry.
  // Both entries have the same call id and still get a line each.
  expect(record.split("\n").slice(-4, -2)).toEqual([
    "- Bash(npm test) → [not shown: 1 KB, 9 lines omitted; full output: /o.txt]",
    "- Bash(npm test) → ok",
  ]);
});

it("goes on from a summary that a run has made, and reads nothing from before it again", async () => {
  const messages = chatOf("Q", reply, "Q", [used("a"), said("On.")], "Q", reply, "Q");
  // Index 3 is m4, the reply with a tool call and the text "On.". The cut at 1 means that the
  // summary stands for segment 0, the call, and that "On." is still read as it is.
  const ran = messages[3].messageData as AssistantMessageData;
  ran.intraTurnSummary = summaryOf({
    text: "## ARTIFACT REGISTRY\n- created: `a.md`\n\nBegun.",
    coversEarlier: true,
    coveredToolCallIds: ["a"],
    cutSegmentIndex: 1,
  });
  const questions = answerModel(host, () => "## CURRENT STATE\nFurther.");
  const { range } = CompactionService.getCompactableRangeDetailed(messages, {}, { preserveTailTurns: 1 });
  const result = await CompactionService.compact({
    messages: range?.messages ?? [],
    branchSelections: {},
    compactionModelPreset: preset,
  });
  // The conversation must open with the run's summary, so m2 and m3 before it aren't read again.
  // The file registry is left out of the question and has to reappear in the result, since it's
  // carried over without the model.
  expect(questions[0]).toContain("CONVERSATION:\n[Assistant]: Begun.\n\nOn.");
  if (!result.success) throw new Error(result.error);
  expect(result.compactMessage.messageData.compactText).toContain("- created: `a.md`");
  // With the new summary in the chat, the history must no longer contain "Begun": the text of the
  // run's own summary is now replaced too.
  const node = { ...result.compactMessage, timestamp: new Date() };
  const told = await buildChatHistory(chatOf("Q", ...messages.slice(1), node));
  expect(JSON.stringify(told)).not.toContain("Begun");
});

/**
 * Loads a skill the way the range search recognises it: a result of invoke_skill with the skill's
 * name in its arguments.
 */
const skill = (name: string) => used(name, "invoke_skill", { args: { name }, raw: "Do it so." });
// The last column is either the ids that were found or, without a range, the status. Ten turns
// keep floor(10 / 2) - 1 = 4 by default, so the end is the question m13, and m2 to m12 remain.
// With the skills, m4 holds the newest "a" and m2 the only "b", so both stay out of the range
// although they're old enough.
it.each<[string, ChatMessage[], object, string]>([
  ["one turn", talk(1), {}, "none"],
  ["two turns", talk(2), { preserveTailTurns: 1 }, "m2"],
  ["three turns with two kept", talk(3), { preserveTailTurns: 2 }, "none"],
  ["four turns with two kept", talk(4), { preserveTailTurns: 2 }, "m2,m3,m4"],
  ["ten turns by default", talk(10), {}, Array.from({ length: 11 }, (_, index) => `m${index + 2}`).join()],
  [
    "a loaded skill",
    chatOf("Q", [skill("a"), skill("b")], "Q", [skill("a")], "Q", reply, "Q", reply),
    { preserveTailTurns: 1 },
    "m3,m5,m6",
  ],
  [
    "what a summary covers already",
    chatOf(
      "Q",
      reply,
      "Q",
      compactNode("old", "x", ["m2"]),
      compactNode("node", "x", ["m2", "m3"]),
      "Q",
      reply,
    ),
    { preserveTailTurns: 1 },
    "nothing-new",
  ],
  [
    "a summary among newer turns",
    chatOf("Q", reply, compactNode("node", "x", ["m2"]), "Q", reply, "Q"),
    { preserveTailTurns: 1 },
    "node,m4,m5",
  ],
])("finds what can be summarised: %s", (_, messages, options, found) => {
  const { status, range } = CompactionService.getCompactableRangeDetailed(messages, {}, options);
  expect(range?.messages.map(({ id }) => id).join() ?? status).toBe(found);
});

it("lists no file that the user took back while the turn went on, unless it was written again", () => {
  // The path is part of the call id, so the two writes count as separate calls.
  const write = (path: string) => used(`w-${path}`, "Write", { args: { file_path: path }, raw: "Written" });
  const news = describeReview(
    ["a.md", "b.md"].map((filePath) => ({ filePath, isPutBack: false })),
    (path) => path,
  );
  // The news that both files were taken back reaches the chat inside the result of a failed
  // command. Its place between the writes matters: it cancels the writes of a.md and b.md before
  // it, but not the second write of b.md after it.
  const failed = used("t", "Bash", { error: "1 failed", told: `1 failed\n\n${news}` });
  const again = used("again", "Write", { args: { file_path: "b.md" }, raw: "Written" });
  const chat = chatOf("Q", [write("a.md"), write("b.md"), failed, again]);
  expect(mergeWrittenFiles(chat.flatMap(filesWrittenBy)).map(({ path }) => path)).toEqual(["b.md"]);
});

it("summarises older turns, and keeps files, rules and what an earlier summary covered", async () => {
  const write = used("w", "Write", { args: { file_path: "/p/b.md" }, raw: "successfully created" });
  const earlier =
    "## ARTIFACT REGISTRY\n- modified: `a.md`\n\nEarlier work.\n\n## WORKING RULES\nR1: Use tabs.";
  const node = { ...compactNode("node", earlier, ["m2"]), timestamp: new Date(5) };
  // The node covers m2 and takes the third place, so the question after it is m4 and the reply m5.
  // The "$&" checks that the text is inserted literally: as a replacement string for
  // String.replace it would turn into the matched text.
  const messages = chatOf("Q", reply, node, "Costs $&?", [write, said("Yes.")], "Q");
  // The answer holds what must not survive: a table of code changes, a section that says only
  // "None", and a working rule that the model has reworded.
  const questions = answerModel(
    host,
    () =>
      "## CODE CHANGES\n| File | Size |\n|---|---|\n| b.md | 2 |\n\n## CURRENT STATE\nAll is well.\n\n## NEXT ACTIONS\nNone\n\n## WORKING RULES\nR1: Use some tabs.",
  );
  const { range } = CompactionService.getCompactableRangeDetailed(messages, {}, { preserveTailTurns: 1 });
  const result = await CompactionService.compact({
    messages: range?.messages ?? [],
    branchSelections: {},
    projectPath: "/p",
    compactionModelPreset: preset,
  });
  // The earlier summary is read without its registry but with its rules, and m2, which it covers,
  // isn't read again.
  expect(questions[0]).toContain(
    "[Previous Summary]:\nEarlier work.\n\n## WORKING RULES\nR1: Use tabs.\n\n[User]: Costs $&?\n\n[Assistant]: [Write: /p/b.md] → successfully created\n\nYes.",
  );
  const data = result.success && result.compactMessage.messageData;
  // The registry joins a.md from the earlier summary with b.md from the write, relative to the
  // project path. R1 has its old wording again. The covered ids contain m2 in place of the node,
  // so the new summary can stand for everything that the old one did.
  expect(data).toMatchObject({
    compactText:
      "## ARTIFACT REGISTRY\n- modified: `a.md`\n- created: `b.md`\n\n## CURRENT STATE\nAll is well.\n\n## WORKING RULES\nR1: Use tabs.",
    compactedRange: { compactedMessageIds: ["m2", "m4", "m5"], messageCount: 3 },
    condensedTranscript: [{ toolCallId: "w", args: "[Write file_path=/p/b.md body omitted]" }],
    modelUsed: "m",
  });
});

it("leaves the oldest messages out that the summariser couldn't read", async () => {
  const questions = answerModel(host, () => "## CURRENT STATE\nFine.");
  // Each message has 30,001 characters and begins with its number, so the question shows which
  // ones were kept.
  const messages = chatOf(...[1, 2, 3, 4].map((n) => `${n}${"x".repeat(30_000)}`));
  const small = testPreset({ max_tokens: 30_000 });
  const result = await CompactionService.compact({
    messages,
    branchSelections: {},
    compactionModelPreset: small,
  });
  // Only the two newest fit. The summary may then claim only m3 and m4, since m1 and m2 would
  // otherwise be replaced by a text that knows nothing of them.
  expect(questions[0].match(/\[User\]: \d/g)).toEqual(["[User]: 3", "[User]: 4"]);
  expect(result.success && result.compactMessage.messageData.compactedRange.compactedMessageIds).toEqual([
    "m3",
    "m4",
  ]);
});

it("stores only what a model wrote, under the revision that it read", async () => {
  load(talk(3));
  // Only the next call is faked, so the first summary is accepted without entering the chat. That
  // leaves the same range for the run further down.
  const add = vi.spyOn(useChatStore.getState(), "addCompactMessage").mockResolvedValueOnce();
  useChatStore.getState().updateChatState({ historyRevision: 7 }, "c");
  const run = { sessionId: "c", compactionPreset: preset, preserveTailTurns: 1 };
  // The model's answer is looked up at each request, so a new value for this variable changes what
  // the next run gets.
  let answer: ReturnType<Parameters<typeof answerModel>[1]> = { error: "Error 400 no" };
  answerModel(host, () => answer);
  expect(await runInterTurnCompaction(run)).toMatchObject({
    kind: "failed",
    reason: expect.stringContaining("no"),
  });
  expect(add).not.toHaveBeenCalled();

  answer = "## CURRENT STATE\nFine.";
  // One turn is kept, so m5 and m6 stay and the three messages m2 to m4 are covered.
  expect(await runInterTurnCompaction(run)).toMatchObject({ kind: "applied", coveredCount: 3 });
  const [, node, revision] = add.mock.calls[0];
  // The revision set above must reach the store with the summary, so that a summary can be matched
  // to the state of the chat that it was made from.
  expect(revision).toBe(7);
  expect((node.messageData as CompactMessageData).compactText).toBe("## CURRENT STATE\nFine.");
  // The mark that the chat is being summarised must be gone after a run, or the chat would go on
  // looking busy.
  expect(useChatStore.getState().getChatStateBySession("c")?.contextCompacting).toBe(false);

  // A store that refuses the summary makes the run reject. A model that fails is reported as a
  // "failed" result instead, so callers have to handle both.
  add.mockRejectedValueOnce(new Error("the chat went on"));
  await expect(runInterTurnCompaction(run)).rejects.toThrow("the chat went on");
  // The spy sits on the shared store and would otherwise reach into the next tests.
  add.mockRestore();
});

it("gives a summary up when its chat is stopped", async () => {
  load(talk(3));
  const add = vi.spyOn(useChatStore.getState(), "addCompactMessage");
  const running = runInterTurnCompaction({ sessionId: "c", compactionPreset: preset });
  // The stop has to come after the request has gone out. Earlier, there would be nothing to abort,
  // and the count of one abort below would not hold.
  await vi.waitFor(() => expect(host.callsOf("llm:request")).toHaveLength(1));
  stopCompacting("c");
  expect(await running).toMatchObject({ kind: "failed" });
  expect(host.callsOf("llm:abort")).toHaveLength(1);
  expect(add).not.toHaveBeenCalled();
  add.mockRestore();
});

/**
 * The ids run from t1, so calls(20, 1000).slice(10) continues calls(10, 1000) with t11 to t20 and
 * repeats none.
 */
const calls = (count: number, size: number): ResponseContentItem[] =>
  Array.from({ length: count }, (_, index) => sized([`t${index + 1}`, size]));

// Size alone isn't enough: a single call of 9000 is still trivial, and three calls of 100 cost too
// little. Six calls of 1000 pass.
it.each<[ResponseContentItem[], string]>([
  [[said("Hi")], "no-tool-content"],
  [calls(1, 9000), "trivial"],
  [calls(3, 100), "below-cost-floor"],
  [calls(6, 1000), "ok"],
])("judges whether a summary of a reply pays (%#)", (segments, status) => {
  const [, message] = chatOf("Q", segments);
  expect(evaluateIntraTurnGate(message.messageData as AssistantMessageData).status).toBe(status);
});

/**
 * The target m2 is the reply in a chat of one question and one reply, which the tests below load.
 */
const inTurn = { sessionId: "c", label: "test", targetMessageId: "m2", compactionPreset: preset };

it("summarises the older part of a long reply, and goes on from there the next time", async () => {
  load(chatOf("Q", calls(10, 1000)));
  // The second run is recognised by the earlier summary in its question. Its answer leaves the
  // first rule out on purpose.
  const questions = answerModel(host, (question) =>
    question.includes("[Previous intra-turn summary]")
      ? "## CURRENT STATE\nFurther.\n\n## WORKING RULES\n- Never stop."
      : "## CURRENT STATE\nBegun.\n\n## WORKING RULES\n- Use tabs.",
  );
  const first = await runIntraTurnCompaction(inTurn);
  // Eight of the ten calls are covered, so the cut is at segment 8 and the two newest calls stay
  // as they are. The rule, written with a dash, is stored with the number R1.
  expect(first).toMatchObject({ kind: "applied", coveredCount: 8 });
  expect(stored("m2").intraTurnSummary).toMatchObject({
    text: "## CURRENT STATE\nBegun.\n\n## WORKING RULES\nR1: Use tabs.",
    cutSegmentIndex: 8,
  });

  // The reply grows from 10 to 20 segments, as it would while a turn goes on. Only the content is
  // replaced, and the next run must still find the summary and its cut.
  const grown = [...stored("m2").responseContent, ...calls(20, 1000).slice(10)];
  await useChatStore.getState().replaceAssistantResponseContent("c", "m2", grown);
  // The last prompt is given as twice the usable window. Under this pressure the cut moves to 19,
  // which leaves one of the 20 segments.
  expect(
    await runIntraTurnCompaction({ ...inTurn, lastRoundPromptTokens: 20, usableWindow: 10 }),
  ).toMatchObject({ kind: "applied" });
  expect(questions[1]).toContain(
    "[Previous intra-turn summary]:\n## CURRENT STATE\nBegun.\n\n## WORKING RULES\nR1: Use tabs.",
  );
  // R1 comes from the first summary, although the second answer didn't repeat it, and the new rule
  // gets the next number.
  expect(stored("m2").intraTurnSummary?.text).toContain("R1: Use tabs.\nR2: Never stop.");
  expect(stored("m2").intraTurnSummary?.cutSegmentIndex).toBe(19);
});

it("takes a summary back that saves nothing", async () => {
  load(chatOf("Q", calls(10, 1000)));
  // The answer has about 65,000 characters, more than the calls that it would replace.
  answerModel(host, () => `## CURRENT STATE\n${"Much to say. ".repeat(5000)}`);
  expect(await runIntraTurnCompaction(inTurn)).toMatchObject({ kind: "skipped", gateStatus: "net-negative" });
  // The status alone wouldn't show whether a useless summary had stayed in the chat, so the stored
  // message is checked too.
  expect(stored("m2").intraTurnSummary).toBeUndefined();
});

it("covers less of a reply that is too much to read at once", async () => {
  // Gives 20 segments in which a long text and a tool call take turns, so that the text weighs on
  // the summariser's input as well as the calls.
  const prose = Array.from({ length: 10 }, (_, index) => [
    said("x".repeat(3900)),
    sized([`t${index}`, 1000]),
  ]).flat();
  const [, message] = chatOf("Q", prose);
  const questions = answerModel(host, () => "## CURRENT STATE\nFine.");
  const compactWith = (max_tokens: number) =>
    CompactionService.compactIntraTurn({
      message,
      compactionModelPreset: testPreset({ max_tokens, max_completion_tokens: 1 }),
    });
  // The cut at 8 covers four pairs of text and call and leaves the other twelve segments for
  // later.
  expect(await compactWith(8000)).toMatchObject({ success: true, cutSegmentIndex: 8 });
  expect(questions).toHaveLength(1);
  expect(await compactWith(1500)).toMatchObject({ success: false });
  // Still one question: where not even a small part fits, the run fails before it asks the model.
  expect(questions).toHaveLength(1);
});

// Older turns come first where there are enough of them. A chat with a single question can only
// shorten its reply, and only if that reply is long enough to pay.
it("knows what the summarise button would shorten", () => {
  const target = (messages: ChatMessage[]) => CompactionService.resolveCompactTarget(messages, {});
  expect(target(talk(3)).kind).toBe("inter-turn");
  expect(target(chatOf("Q", calls(6, 1000)))).toMatchObject({ kind: "intra-turn", messageId: "m2" });
  expect(target(talk(1))).toEqual({ kind: "none" });
});
