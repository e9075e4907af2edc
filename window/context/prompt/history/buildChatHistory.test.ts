// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type {
  ChatMessage,
  ContentBlock,
  ProviderMessage,
  ResponseContentItem,
  StopReason,
} from "../../../../contract";
import { connectContext } from "../../needs";
import { chatOf, compactNode, replyData, said, summaryOf, thought, used } from "../../testing/replies";
import type { HistoryOptions } from "../types";
import { buildChatHistory } from "./buildChatHistory";

/**
 * The project, chat and branch are the same in all tests, so a message object that is passed twice
 * can be found again among the stored results.
 */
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

/**
 * Messages with plain string content hold no result blocks and are skipped. The order is that of
 * sending.
 */
const resultTexts = (messages: ProviderMessage[]): string[] =>
  messages.flatMap(({ content }) =>
    typeof content === "string"
      ? []
      : content.flatMap((block) => (block.type === "tool_result" ? String(block.content) : [])),
  );

/**
 * Copies just the message with this id. If the list has no such message, it comes back with the
 * same entries.
 */
const ended = (messages: ChatMessage[], id: string, stopReason: StopReason): ChatMessage[] =>
  messages.map((message) =>
    message.id === id
      ? ({ ...message, messageData: { ...message.messageData, stopReason } } as ChatMessage)
      : message,
  );

/**
 * Calls with the same answerId belong to one answer of the model.
 */
const of = (answerId: string) => (id: string, toolName?: string) => used(id, toolName, { raw: id, answerId });

it("writes a reply as it went: each answer with its calls, then their results", async () => {
  const [first, second] = [of("a"), of("c")];
  const reply = [
    said("First."),
    first("a"),
    first("b"),
    second("c"),
    said("Then."),
    used("d"),
    said("Done."),
  ];
  // a and b share an answer, so they go out together and both results follow in one user message.
  // c has another answerId and gets a round of its own.
  expect(short(await history(chatOf("Go", reply)))).toEqual([
    "u: Go",
    "a: First.|+a|+b",
    "u: =a|=b",
    "a: +c",
    "u: =c",
    "a: Then.|+d",
    "u: =d",
    "a: Done.",
  ]);
});

it("sends no call without its result, and none twice", async () => {
  // Of the five segments, just one call survives: this one has no result, the next is synthetic,
  // the third is a context_recovery entry, and the id a occurs twice.
  const open = used("open", "Bash", {}, { eventType: "call" });
  const synthetic = used("skill", "invoke_skill", {}, { synthetic: true });
  const noted = used("r", "context_recovery");
  expect(short(await history(chatOf("Go", [used("a"), synthetic, noted, used("a"), open])))).toEqual([
    "u: Go",
    "a: +a",
    "u: =a",
  ]);

  const [user, reply] = chatOf("Go", []);
  const use = (id: string) => ({ type: "tool_use" as const, id, name: "Read", input: {} });
  // The raw blocks hold calls a and b, while the test chooses which of them have a result.
  const stored = (results: string[]): ChatMessage => ({
    ...reply,
    messageData: replyData([], {
      rawContentBlocks: [{ type: "text", text: "Look" }, use("a"), use("b")],
      toolResults: results.map((tool_use_id) => ({ type: "tool_result", tool_use_id, content: "x" })),
    }),
  });
  expect(short(await history([user, stored([])]))).toEqual(["u: Go", "a: Look"]);
  // Call a has no result and is dropped, but b keeps its place after the text.
  expect(short(await history([user, stored(["b"])]))).toEqual(["u: Go", "a: Look|+b", "u: =b"]);
});

it("lets each result give way to a note once: the last four of a turn when the next one has ended", async () => {
  // The told text is the id, a space and 3000 letters, 3002 characters in all. That lets the check
  // below tell a full result from a note by its length.
  const read = (id: string) =>
    used(id, "Read", {
      args: { file_path: `${id}.ts` },
      raw: "x".repeat(3000),
      told: `${id} ${"y".repeat(3000)}`,
    });
  const edit = used("edit", "Edit", { args: { file_path: "a.ts" }, raw: "Edited a.ts." });
  // The replies get the ids m2, m4, m6 and m8, so m4 is the one that was stopped before it said
  // anything.
  const turns: [string, ResponseContentItem[]][] = [
    ["1", [..."abcde"].map(read).concat(edit)],
    ["Stopped before a word came", [thought("Hm.")]],
    ["2", [read("f"), used("g", "Bash", { error: "no" })]],
    ["3", [read("h")]],
  ];
  // A full result shrinks to its first letter, and a note loses what follows its dash.
  const kept = async (count: number, options?: HistoryOptions) =>
    resultTexts(
      await history(ended(chatOf(...turns.slice(0, count).flat()), "m4", "user_stop"), options),
    ).map((text) => (text.length > 3000 ? text[0] : text.replace(/ — .*/, "")));
  // While m2 is still active, nothing gives way.
  expect(await kept(1, { activeAssistantMessageId: "m2" })).toEqual([..."abcde", "Edited a.ts."]);
  // Of the five reads, b to e stay and a becomes a note. The edit's short text stays too and takes
  // none of the four places.
  expect(await kept(1)).toEqual(["[Read: a.ts", ..."bcde", "Edited a.ts."]);
  // The stopped reply holds just a thought, so it doesn't end the turn before it and no further
  // result gives way.
  expect(await kept(2)).toEqual(await kept(1));
  const notes = [..."abcde"].map((id) => `[Read: ${id}.ts`);
  // A later reply has now ended, so the remaining reads of the first turn become notes, while f
  // and the error are still whole.
  expect(await kept(3)).toEqual([...notes, "Edited a.ts.", "f", "no"]);
  // Now f gives way as well, but the failed call keeps its error text.
  expect(await kept(4)).toEqual([...notes, "Edited a.ts.", "[Read: f.ts", "no", "h"]);
});

it("sends all that a turn had read when it broke off, until a later reply has ended it", async () => {
  const read = (id: string) => used(id, "Read", { args: { file_path: id }, raw: id.repeat(200) });
  const kept = async (...later: Parameters<typeof chatOf>) => {
    // Six reads, then a break with an error. Each result repeats its id, so its first letter shows
    // whether it is whole, and a note shows as a bracket.
    const messages = ended(chatOf("Look", [..."abcdef"].map(read), ...later), "m2", "error");
    return resultTexts(await history(messages)).map((text) => text[0]);
  };
  expect(await kept("Go on")).toEqual([..."abcdef"]);
  // The broken reply and the one that goes on from it count together: of seven reads, the last
  // four, d to g, stay whole.
  expect(await kept("Go on", [read("g")])).toEqual([..."[[[defg"]);
});

it("keeps the user's words beside a summary, which has a frame of its own", async () => {
  const write = used("w", "Write", { args: { file_path: "/project/new.md" }, raw: "successfully created" });
  // The node covers the first eight messages, which are four of the user's and four replies.
  const node = compactNode("node", "What was.", ["m1", "m2", "m3", "m4", "m5", "m6", "m7", "m8"]);
  const messages = chatOf(
    "U1",
    [said("R1")],
    "Use tabs.",
    [said("Yes.")],
    "x".repeat(20_000),
    [said("R2")],
    "U3",
    [said("R3"), write],
    node,
    "U4",
  );
  const built = await history(messages);
  // Three of the covered user messages stay word for word before the summary. The one of 20,000
  // characters is left out, and the covered replies are gone.
  expect(short(built)).toEqual(["u: U1", "u: Use tabs.", "u: U3", "u: (summary)", "u: U4"]);
  // The pattern is tied to the end of the text, so nothing may follow the closing tag, even though
  // a covered reply wrote a file.
  expect(built[3].content).toEqual([
    expect.objectContaining({ text: expect.stringMatching(/What was\.\n<\/conversation_summary>\n$/) }),
  ]);
});

it("keeps the order also where a summary doesn't reach back to the chat's beginning", async () => {
  // The node stands after R3 in the chat but covers just R1, U2 and R2. Its summary therefore has
  // to come before U3, at the end of the covered part.
  const node = compactNode("node", "What was.", ["m2", "m3", "m4"]);
  const messages = chatOf("U1", [said("R1")], "U2", [said("R2")], "U3", [said("R3")], node, "U4");
  const expected = ["u: U1", "u: U2", "u: (summary)", "u: U3", "a: R3", "u: U4"];
  expect(short(await history(messages))).toEqual(expected);
});

it("goes on behind the summary of a reply's own older part", async () => {
  const reply = [said("Old."), used("a"), said("New."), used("b")];
  const chat = chatOf("Earlier", [said("Yes.")], "Go", reply);
  const written = (coversEarlier?: true) => {
    // The cut at index 2 leaves the segments from "New." onwards, so "Old." and call a are
    // replaced by the summary.
    const intraTurnSummary = summaryOf({
      text: "Before.",
      coveredToolCallIds: ["a"],
      cutSegmentIndex: 2,
      coversEarlier,
    });
    return history(chat.with(3, { ...chat[3], messageData: replyData(reply, { intraTurnSummary }) }));
  };
  const rest = ["u: (summary)", "a: New.|+b", "u: =b"];
  expect(short(await written())).toEqual(["u: Earlier", "a: Yes.", "u: Go", ...rest]);
  // If the summary also covers what came earlier, the older reply "Yes." goes too, while the
  // user's own messages stay.
  expect(short(await written(true))).toEqual(["u: Earlier", "u: Go", ...rest]);
});

it("tells what became of proposed files in the program's own words", async () => {
  // The outcome comes from the connected context and not from the message, so the test sets it
  // here and puts it back at the end for the tests that follow.
  connectContext.some({ editOutcome: () => "proposed" });
  const proposal = {
    filepath: "a.ts",
    filename: "a.ts",
    editDescription: "",
    editContent: "x",
    toolCallId: "legacy:1",
  };
  const built = short(await history(chatOf("Q", [said("Look:"), { type: "file_edit", content: proposal }])));
  // The proposal is written into the assistant's own text, and its state follows in a user message
  // as a reminder.
  expect(built).toEqual([
    "u: Q",
    'a: Look:|<file name="a.ts">x</file>',
    expect.stringMatching(
      /^u: <system-reminder>\n.*\n- `a\.ts`: not accepted yet, so the file is unchanged\n/,
    ),
  ]);
  connectContext.some({ editOutcome: () => undefined });
});

it("sends the thoughts of the newest turn only", async () => {
  const turns = ["1", "2", "3"].flatMap((id) => [id, [thought(`Hm ${id}`), said("!")]]);
  // Three turns each have a thought, and just the third one's is sent.
  const built = await history(chatOf(...turns));
  expect(built.flatMap(({ reasoning_content }) => reasoning_content ?? [])).toEqual(["Hm 3"]);
});

it("tells calls without ids in words", async () => {
  // With an empty id, a call and its result can't be paired as tool blocks, so both are told as
  // text in a user message.
  const old = used("", "Read", { args: { path: "a" }, raw: "text" });
  expect(short(await history(chatOf("Go", [old, said("So.")])))).toEqual([
    "u: Go",
    'u: <prior_tool_use by="assistant" tool="Read" id="">\n<args>\n{"path":"a"}\n</args>\n<result>\ntext\n</result>\n</prior_tool_use>',
    "a: \nSo.",
  ]);
});

it("doesn't write anew what hasn't changed, and notices what has", async () => {
  const messages = chatOf("Go", [said("a"), used("a")], "On", [said("b")]);
  const first = await history(messages);
  const changed = { ...messages[3], messageData: replyData([said("c")]) };
  // Just the last message is a new object. The others are the same objects as before, which is
  // what lets their stored results be found.
  const second = await history(messages.with(3, changed));
  expect(second.slice(0, 4)).toEqual(first.slice(0, 4));
  // The comparison is by identity, not by content. The reply with the call gives two messages, so
  // four messages share their objects with the first build, and the fifth is written anew.
  expect(second.map((message, index) => message === first[index])).toEqual([true, true, true, true, false]);
});
