// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ToolPayload } from "../../../../contract";
import { chatStore, type ToolEvent } from "../../../chat";
import { fileStateStore } from "../../../edits";
import { openTurn } from "../../testing/openTurn";
import type { StreamDelta } from "../baseStreamProcessor";
import { CodeEditsStreamProcessor } from "./codeEditsStreamProcessor";

let turn: Awaited<ReturnType<typeof openTurn>>;
let processor: CodeEditsStreamProcessor;

beforeEach(async () => {
  // The fake clock comes first, so that timers started by the turn or the processor can be stepped
  // through exactly.
  vi.useFakeTimers();
  turn = await openTurn();
  processor = new CodeEditsStreamProcessor({
    streamJobId: "request",
    chatId: turn.chatId,
    assistantMsgId: turn.replyId,
    turnToken: turn.turnToken,
  });
});
afterEach(() => {
  // Cancels a flush that is still waiting, so that it can't write during a later test.
  processor.dispose();
  vi.useRealTimers();
});

/**
 * Each text is a delta of its own, as when an answer arrives in pieces.
 */
const say = (type: StreamDelta["type"], ...texts: string[]) => {
  for (const text of texts) processor.onDelta({ type, text });
};
const tool = (type: ToolEvent["type"], toolCallId: string, payload: ToolPayload = {}) =>
  processor.onToolEvent({ type, payload: { toolCallId, ...payload } });
/**
 * A whole call in the order in which its events arrive. The name is sent with the first two events
 * but not with the result.
 */
const run = (name: string, id: string, result: ToolPayload = { raw: "done" }) => {
  tool("start", id, { name });
  tool("call", id, { name });
  tool("result", id, result);
};
/** the reply in a short form: its texts, thoughts in parentheses, and the names of other parts */
const shape = () =>
  turn.segments().map(({ type, content }) => {
    if (typeof content === "string") return content;
    if (type === "reasoning_block" && "reasoningText" in content)
      return `(${content.reasoningText.map(({ body }) => body).join("")})`;
    if ("toolName" in content) return `${content.toolName} ${content.eventType}`;
    // A group of joined calls has only a count. Parts without a tool name or count, such as an
    // edited file, appear as their type.
    return "toolCount" in content ? `${content.toolCount} tools` : type;
  });
/**
 * Paths and statuses of the reply's file diffs, or undefined if it has no diff state.
 */
const diffs = () =>
  fileStateStore
    .getState()
    .getDiffStateByMessage(turn.chatId, turn.replyId)
    ?.fileDiffs.map(({ diffId, status }) => [diffId.filepath, status]);

describe("text and thoughts", () => {
  it("reach the reply in their order, at most once in 120 ms", async () => {
    say("reasoning", "Let me ", "think.");
    say("content", "First");
    // The flush is due 120 ms after the first delta: nothing is written at 119 ms, and one more
    // millisecond brings all three deltas at once.
    await vi.advanceTimersByTimeAsync(119);
    expect(shape()).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    expect(shape()).toEqual(["(Let me think.)", "First"]);
    say("reasoning", "Hm, more.");
    say("content", "Second");
    // No timer is advanced here, so the end itself must write what the throttle still holds back.
    await processor.onComplete({});
    expect(shape()).toEqual(["(Let me think.)", "First", "(Hm, more.)", "Second"]);
    expect(turn.replyData()).toMatchObject({ stopReason: "response_finish", isStreaming: false });
  });

  // Words of a thought may arrive after the answer has begun. They join the last thought if they
  // read like its continuation, are few and come soon. The second case fails by its capital
  // letter. The third differs by the text in between, 3 + 513 = 516 characters instead of 3. The
  // fourth fails by its own length of 200 characters.
  it.each([
    ["of the last thought join it", ["One"], " and its end.", ["(A thought and its end.)", "One"]],
    ["that begin a sentence are a new thought", ["One"], "Another.", ["(A thought)", "One", "(Another.)"]],
    [
      "come too late after much text",
      ["One", "x".repeat(513)],
      "end.",
      ["(A thought)", expect.any(String), "(end.)"],
    ],
    [
      "are too many to have been forgotten",
      ["One"],
      "x".repeat(200),
      ["(A thought)", "One", expect.any(String)],
    ],
  ])("late words %s", async (_what, texts, late, expected) => {
    say("reasoning", "A thought");
    say("content", ...texts);
    say("reasoning", late);
    await processor.onComplete({});
    expect(shape()).toEqual(expected);
  });

  it("continue a cut answer without a seam, and stand apart after anything else", async () => {
    say("content", "The quick bro");
    // The model goes on in the middle of a word, so "bro" and "wn fox." must become one block
    // although a thought comes between them. The thought is listed after the text because the
    // text's block was there first.
    processor.goOn(true);
    say("reasoning", "Where was I?");
    say("content", "wn fox.");
    // Now the text isn't a continuation, so "Next." must not be appended to "fox.".
    processor.goOn(false);
    say("content", "Next.");
    await processor.onComplete({});
    expect(shape()).toEqual(["The quick brown fox.", "(Where was I?)", "Next."]);
  });
});

describe("tool calls", () => {
  it("show one part for each call, from its announcement to its result", async () => {
    tool("start", "a", { name: "Bash" });
    tool("arg_update", "a", { argName: "command", argValue: "ls" });
    // An argument that is itself called "name" must not overwrite the tool's name: the payload
    // keeps "Bash", and "List" appears in `args` only.
    tool("arg_update", "a", { argName: "name", argValue: "List" });
    await vi.advanceTimersByTimeAsync(1000);
    const announced = { name: "Bash", command: "ls", args: { command: "ls", name: "List" } };
    expect(turn.segments()).toMatchObject([{ content: { eventType: "start", payload: announced } }]);
    tool("call", "a", { name: "Bash", args: { command: "ls" } });
    tool("delta", "a", { delta: { type: "partial", payload: { chunk: "a.ts\n" } } });
    await vi.advanceTimersByTimeAsync(1000);
    expect(turn.segments()).toMatchObject([
      { content: { eventType: "call", payload: { liveOutput: "a.ts\n" } } },
    ]);
    // The result brings no arguments, so `args` must come from the earlier call. No timer is
    // advanced either: a result is written at once, unlike the output above.
    tool("result", "a", { raw: "a.ts" });
    expect(turn.segments()).toHaveLength(1);
    expect(turn.segments()).toMatchObject([
      { content: { eventType: "result", payload: { args: { command: "ls" }, raw: "a.ts" } } },
    ]);
  });

  it("disappear when they were announced and never made", async () => {
    tool("start", "a", { name: "Write" });
    tool("start", "b", { name: "Read" });
    // A discard carries a list of ids and no single `toolCallId`, so the helper `tool` doesn't
    // fit.
    processor.onToolEvent({ type: "discard", payload: { toolCallIds: ["a"] } });
    await vi.advanceTimersByTimeAsync(1000);
    expect(shape()).toEqual(["Read start"]);
  });

  it("are joined in a finished reply, except those that the user should see", async () => {
    // Grep and the Read of an MCP server are neighbours and become "2 tools". Edit stays visible
    // and separates them from the last Read, which has no neighbour to join and stays as it is.
    run("Grep", "1");
    run("mcp__files__Read", "2");
    run("Edit", "3");
    run("Read", "4");
    say("content", "Done.");
    await processor.onComplete({});
    expect(shape()).toEqual(["2 tools", "Edit result", "Read result", "Done."]);
    // Text that follows a tool result is marked as the start of a new model turn.
    expect(turn.segments().at(-1)).toMatchObject({ turnStart: true });
  });

  it("that change a file leave a diff of it", async () => {
    // The diff uses the resolved path, not the relative one, and cleans its separators:
    // "/work//app\\a.ts" becomes "/work/app/a.ts". Its block follows that of the call.
    tool("call", "a", {
      name: "Edit",
      args: { file_path: "a.ts" },
      meta: { resolvedPath: "/work//app\\a.ts" },
      permissionInfo: {
        type: "file_editing",
        action: "edit",
        filepath: "a.ts",
        changed: { line: 1, before: "a\n", after: "b\n" },
        editWhat: "Rename",
      },
    });
    await vi.advanceTimersByTimeAsync(1000);
    expect(diffs()).toEqual([["/work/app/a.ts", "done"]]);
    expect(shape()).toEqual(["Edit call", "file_edit"]);
  });
});

describe("files in the answer's text", () => {
  // The closing tag is missing on purpose, so each test decides how the file ends.
  const file = '<file name="a.ts" desc="New">\nconst a = 1;\n';

  it("become a diff each, although they arrive in pieces and a thought comes between", async () => {
    turn.transport.answer("file:read", () => null);
    // Splits after each line break and each "<", so the tag arrives as "<" and then `file
    // name="a.ts" desc="New">`. The parser has to hold back a lone "<" until it knows what
    // follows.
    say("content", "Here:\n", ...file.split(/(?<=\n|<)/));
    say("reasoning", "Wait.");
    // The first tag closes the file that was open before the thought. It must still count as one
    // file, so two edits are expected and not three.
    say("content", '</file>\n<file name="b.ts">\nb\n</file>\nThat is all.');
    await processor.onComplete({});
    expect(shape()).toEqual(["Here:\n", "file_edit", "(Wait.)", "file_edit", "\nThat is all."]);
    await vi.runOnlyPendingTimersAsync();
    expect(diffs()?.map(([path]) => path)).toEqual(["a.ts", "b.ts"]);
  });

  it("are marked as broken off when the user stops", async () => {
    // The file is never closed, so its diff is unfinished when the stop comes.
    say("content", file);
    await processor.onAbort();
    expect(diffs()).toEqual([["a.ts", "early-exit"]]);
    expect(turn.replyData().stopReason).toBe("user_stop");
    // Deltas after the stop are ignored. Running the timers shows that no late flush brings them
    // in.
    say("content", "too late");
    await vi.runOnlyPendingTimersAsync();
    expect(shape()).toEqual(["file_edit"]);
  });
});

describe("an end", () => {
  const state = () => chatStore.getState().getChatStateBySession(turn.chatId);

  it("without a word removes the reply", async () => {
    // No event came before the end, so there are no blocks and the reply is deleted instead of
    // being stored empty.
    await processor.onComplete({});
    expect(turn.replyData()).toBeUndefined();
  });

  // The text is taken from an Error, a nested `error.message` or a plain string. The number 7
  // holds none and gets the general message. A timeout ends the turn with its text but without
  // `hasError`.
  it.each([
    [new Error("Bad key"), "Bad key", true],
    [{ error: { message: "Overloaded" } }, "Overloaded", true],
    ["The request timed out", "The request timed out", false],
    [7, "An unknown error occurred during code editing.", true],
  ])("with the failure %o says %j", async (failure, text, hasError) => {
    say("content", "Half");
    await processor.onError(failure);
    expect(turn.replyData()).toMatchObject({ stopReason: "error", errorMessage: text });
    expect(state()).toMatchObject({ hasError, lastErrorMessage: text, isGenerating: false });
  });
});
