// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { ChatMessage, ContentBlock, ProviderMessage, ResponseContentItem } from "../../../../contract";
import { chatOf, compactNode, replyData, said, summaryOf, thought, used } from "../../testing/replies";
import type { HistoryOptions } from "../types";
import { buildChatHistory } from "./buildChatHistory";

const history = (messages: ChatMessage[], options?: HistoryOptions) =>
  buildChatHistory(messages, {}, "/project", "chat", null, options);

/** Each message in short: its role's letter, its texts, "+id" for a call and "=id" for a result. */
const short = (messages: ProviderMessage[]): string[] =>
  messages.map(({ role, content }) => {
    const blocks: ContentBlock[] = typeof content === "string" ? [{ type: "text", text: content }] : content;
    const parts = blocks.map((block) => {
      if (block.type === "tool_use") return `+${block.id}`;
      if (block.type === "tool_result") return `=${block.tool_use_id}`;
      return block.type === "text"
        ? block.text.includes("<conversation_summary>")
          ? "(summary)"
          : block.text
        : block.type;
    });
    return `${role[0]}: ${parts.join("|")}`;
  });

const resultTexts = (messages: ProviderMessage[]): string[] =>
  messages.flatMap(({ content }) =>
    typeof content === "string"
      ? []
      : content.flatMap((block) => (block.type === "tool_result" ? String(block.content) : [])),
  );

it("writes a reply as it went: words, calls, results, words", async () => {
  const reply = [said("First."), used("a"), used("b"), said("Then."), used("c"), said("Done.")];
  const messages = chatOf("Go", reply);
  expect(short(await history(messages))).toEqual([
    "u: Go",
    "a: First.|+a|+b",
    "u: =a|=b",
    "a: Then.|+c|Done.",
    "u: =c",
  ]);
  const unfolded = await history(messages, {
    activeAssistantMessageId: "m2",
    unfoldActiveTrailingText: true,
  });
  expect(short(unfolded).slice(3)).toEqual(["a: Then.|+c", "u: =c", "a: Done."]);
});

it("sends no call without its result, and none twice", async () => {
  const open = used("open", "Bash", {}, { eventType: "call" });
  const synthetic = used("skill", "invoke_skill", {}, { synthetic: true });
  const noted = used("r", "context_recovery");
  expect(short(await history(chatOf("Go", [used("a"), synthetic, noted, used("a"), open])))).toEqual([
    "u: Go",
    "a:  |+a",
    "u: =a",
  ]);

  const [user, reply] = chatOf("Go", []);
  const use = (id: string) => ({ type: "tool_use" as const, id, name: "Read", input: {} });
  const stored = (results: string[]): ChatMessage => ({
    ...reply,
    messageData: replyData([], {
      rawContentBlocks: [{ type: "text", text: "Look" }, use("a"), use("b")],
      toolResults: results.map((tool_use_id) => ({ type: "tool_result", tool_use_id, content: "x" })),
    }),
  });
  expect(short(await history([user, stored([])]))).toEqual(["u: Go", "a: Look"]);
  expect(short(await history([user, stored(["b"])]))).toEqual(["u: Go", "a: Look|+b", "u: =b"]);
});

it("keeps the results that are worked with, and shortens the others", async () => {
  const long = (id: string) => used(id, "Bash", { raw: `${id}${"x".repeat(1000)}` });
  const messages = chatOf("1", ["a", "b", "c", "d", "e"].map(long), "2", ["f", "g"].map(long), "3", [
    long("h"),
  ]);
  const kept = async (options?: HistoryOptions) =>
    resultTexts(await history(messages, options))
      .filter((text) => text.length > 1000)
      .map((text) => text[0])
      .join("");
  expect(await kept()).toBe("h");
  expect(await kept({ activeAssistantMessageId: "m2" })).toBe("abcdeh");
  const floor = {
    stripToolResults: true,
    activeAssistantMessageId: "m2",
    activeTailFloor: { budgetTokens: 700 },
  };
  expect(await kept(floor)).toBe("de");
  expect(await kept({ stripToolResults: true })).toBe("");
  expect(resultTexts(await history(chatOf("1", [used("a", "Bash", { error: "no" })])))).toEqual([
    '{"error":"no"}',
  ]);
});

it("puts a summary, with the files on disk, in the place of what it covers", async () => {
  const write = used("w", "Write", { args: { file_path: "/project/new.md" }, raw: "successfully created" });
  const messages = chatOf(
    "U1",
    [said("R1")],
    compactNode("node", "## ARTIFACT REGISTRY\n- modified: `old.md`\n\nWhat was.", ["m1", "m2"]),
    "U2",
    [said("R2"), write],
    "U3",
  );
  const built = await history(messages);
  expect(short(built)).toEqual(["u: U1|(summary)|U3", "u: U2", "a: R2|+w", "u: =w"]);
  const summary = (built[0].content as ContentBlock[])[1];
  expect(summary).toMatchObject({
    text: expect.stringContaining("- modified: `old.md`\n\nWhat was.\n</conversation_summary>"),
  });
  expect(built[0].content.at(-1)).toHaveProperty("cache_control");

  // In a turn, no answer stands before its question.
  const covering = compactNode("node", "What was.", ["m1", "m2"]);
  const turn = chatOf("U1", [said("R1")], covering, "U2", [said("R2")], "U3", [said("R3")]);
  expect(short(await history(turn, { activeAssistantMessageId: "m7" }))).toEqual([
    "u: U1|(summary)",
    "u: U2",
    "a: R2",
    "u: U3",
    "a: R3",
  ]);
});

it("leaves out writes of files that are on disk, and says so", async () => {
  const write = (id: string) =>
    used(id, "Write", { args: { file_path: `${id}.md`, content: "long" }, raw: "ok" });
  const failed = used("no", "Write", { args: { file_path: "no.md" }, error: "full" });
  expect(short(await history(chatOf("Go", [write("a"), failed, said("On."), write("b")])))).toEqual([
    "u: Go",
    "a:  |+no",
    "u: =no",
    "a: On.|+b",
    "u: =b|## ARTIFACT REGISTRY\n- modified: `a.md`\n- modified: `b.md`",
  ]);
});

it("names old calls with long arguments in place of sending them", async () => {
  const script = used("s", "Bash", { args: { command: "x".repeat(2000) }, raw: "ok" });
  const built = await history(chatOf("Go", [script, ...["a", "b", "c", "d"].map((id) => used(id))]));
  expect(short(built)[2]).toMatch(
    /^u: =a\|=b\|=c\|=d\|\[Vantre removed 1 earlier tool call and their results to save context:\n- Bash\(x+…\) → ok\]$/,
  );
  expect(short(built)[1]).toBe("a:  |+a|+b|+c|+d");
});

it("goes on behind the summary of a reply's own older part", async () => {
  const reply = [said("Old."), used("a"), said("New."), used("b")];
  const [user, message] = chatOf("Go", reply);
  const intraTurnSummary = summaryOf({ text: "Before.", coveredToolCallIds: ["a"], cutSegmentIndex: 2 });
  const built = await history([user, { ...message, messageData: replyData(reply, { intraTurnSummary }) }]);
  expect(short(built)).toEqual(["u: Go", "a: (summary)|New.|+b", "u: =b"]);
});

it("keeps the newest thoughts, and older ones while there is room", async () => {
  const turns = Array.from({ length: 8 }, (): [string, ResponseContentItem[]] => [
    "?",
    [thought("t".repeat(8000)), said("!")],
  ]).flat();
  const built = await history(chatOf(...turns));
  const thoughts = built.flatMap(({ role, reasoning_content }) =>
    role === "assistant" ? reasoning_content?.length : [],
  );
  expect(thoughts).toEqual([3, 3, 8000, 8000, 8000, 8000, 8000, 8000]);
});

it("tells calls without ids in words", async () => {
  const old = used("", "Read", { args: { path: "a" }, raw: "text" });
  expect(short(await history(chatOf("Go", [old, said("So.")])))).toEqual([
    "u: Go",
    'u: <prior_tool_use by="assistant" tool="Read" id="">\n<args>\n{"path":"a"}\n</args>\n<result>\n[Read: a — re-read before editing; not shown: 1 KB, 1 line omitted]\n</result>\n</prior_tool_use>',
    "a: \nSo.",
  ]);
});

it("doesn't write anew what hasn't changed, and notices what has", async () => {
  const messages = chatOf("Go", [said("a"), used("a")], "On", [said("b")]);
  const first = await history(messages);
  const changed = { ...messages[3], messageData: replyData([said("c")]) };
  const second = await history(messages.with(3, changed));
  expect(second.slice(0, 4)).toEqual(first.slice(0, 4));
  expect(second.map((message, index) => message === first[index])).toEqual([true, true, true, true, false]);
});
