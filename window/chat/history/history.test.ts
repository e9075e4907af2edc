/*
 * Checks how changes of a stored conversation are compared, built, applied and rebased. Most cases
 * start from one small history: a change is built against it, then applied to a host's copy that
 * is the same, already up to date or different. The result is a new snapshot, a skipped change or
 * an error code. The shared messages are never changed in place, so the cases don't depend on
 * their order.
 */
import { describe, expect, it } from "vitest";
import type { ChatMessage, ConversationSnapshot, ResponseContentItem } from "../../../contract";
import { message } from "../testing/fakeChatHost";
import { applyMutationToSnapshot, setFieldAtPath } from "./applyMutation";
import { buildConversationMutation, type MutationOptions } from "./buildMutation";
import { validateConversationLineage } from "./lineage";
import { rebaseMutation } from "./rebaseMutation";
import { cloneHistoryValue, copySharing, historyValuesEqual } from "./values";

/**
 * The codes are written out instead of imported, so that a changed text in HistoryError makes
 * these tests fail.
 */
const CONFLICT = "CHAT_HISTORY_MUTATION_CONFLICT";
const STRUCTURAL = "CHAT_HISTORY_STRUCTURAL_MUTATION_REQUIRED";

/**
 * A root with one reply, both on the active path. The links must agree in both directions, or the
 * lineage check would refuse every result.
 */
const root = message("a", null, { children_id: ["b"] });
const reply = message("b", "a", { isUser: false, text: "one" });
const base: ConversationSnapshot = { messages: [root, reply], activeBranchPath: ["a", "b"], revision: 7 };
/**
 * Returns a copy with some data replaced. A key given as undefined stays in the copy, which lets a
 * test express the removal of a field.
 */
const withData = (of: ChatMessage, data: object): ChatMessage => ({
  ...of,
  messageData: { ...of.messageData, ...data },
});
const build = (changed: ChatMessage[], options?: MutationOptions) =>
  buildConversationMutation(base, changed, options);

describe("values", () => {
  const time = new Date("2026-01-02T03:04:05.006Z");
  // A date equals its ISO text, "ref" is ignored, and undefined counts as missing, but null
  // doesn't. An array never equals an object with the same keys.
  it.each([
    [time, "2026-01-02T03:04:05.006Z", true],
    [{ a: 1, ref: 1 }, { a: 1, ref: 2 }, true],
    [{ a: 1, b: undefined }, { a: 1 }, true],
    [{ a: null }, {}, false],
    [Number.NaN, Number.NaN, true],
    [[1, [2]], [1, [3]], false],
    [[1], { 0: 1 }, false],
  ])("compares %j with %j", (a, b, equal) => {
    expect(historyValuesEqual(a, b)).toBe(equal);
    // Most pairs have their peculiarity on one side only, so the comparison is also made the other
    // way round.
    expect(historyValuesEqual(b, a)).toBe(equal);
  });

  it("copies cycles", () => {
    const loop: Record<string, unknown> = { at: time };
    loop.self = loop;
    const copy = cloneHistoryValue(loop);
    // The copy must point to itself, not back to the original.
    expect(copy.self).toBe(copy);
    expect(copy.at).not.toBe(time);
  });

  it("takes over what is equal, and only that", () => {
    const held = { list: [{ a: 1 }, { b: [2] }], empty: [] as unknown[] };
    // Only the second item differs, so the first item and the empty list are taken from the held
    // value, while the outer list is new.
    const next = copySharing({ list: [{ a: 1 }, { b: [3] }], empty: [] }, held);
    expect(next.list[0]).toBe(held.list[0]);
    expect(next.list[1]).toEqual({ b: [3] });
    expect(next.empty).toBe(held.empty);
    // If everything is equal, the held object itself comes back, so an identity check is enough to
    // see that nothing changed.
    expect(copySharing(structuredClone(held), held)).toBe(held);
    // A null on either side must be accepted where the other side has a list.
    expect(copySharing({ list: null }, held)).toEqual({ list: null });
    expect(copySharing([], null)).toEqual([]);
  });
});

describe("a change", () => {
  it("names the smallest fields that differ, and a list as a whole", () => {
    const changed = withData(reply, {
      usage: { promptTokens: 1, completionTokens: 2 },
      responseContent: [{ type: "raw_text", content: "two" }],
      isStreaming: undefined,
    });
    // The root is the same object as before, so it gets no update. Usage appears as one field, not
    // two, because the base has no usage to descend into. It comes last, since keys of the old
    // message are visited first.
    expect(build([root, changed])).toEqual({
      updates: [
        {
          messageId: "b",
          fields: [
            {
              path: ["messageData", "responseContent"],
              before: { exists: true, value: [{ type: "raw_text", content: "one" }] },
              after: { exists: true, value: [{ type: "raw_text", content: "two" }] },
            },
            {
              path: ["messageData", "isStreaming"],
              before: { exists: true, value: false },
              after: { exists: false },
            },
            {
              path: ["messageData", "usage"],
              before: { exists: false },
              after: { exists: true, value: { promptTokens: 1, completionTokens: 2 } },
            },
          ],
        },
      ],
    });
  });

  // A new or moved message is a structural error, while a deletion or path that doesn't match the
  // base is a conflict. Each case is a function, so that the error arises inside the expectation.
  it.each<[string, () => unknown, string]>([
    ["moves a message", () => build([{ ...reply, parent_id: null }]), STRUCTURAL],
    ["adds a message", () => build([message("c", "b")]), STRUCTURAL],
    ["deletes a message that isn't there", () => build([], { deletedMessageIds: ["c"] }), CONFLICT],
    ["starts from another path", () => build([], { activePath: { before: ["a"], after: [] } }), CONFLICT],
    [
      "reaches into a prototype",
      () =>
        setFieldAtPath(reply, {
          path: ["messageData", "__proto__", "x"],
          before: { exists: false },
          after: { exists: true, value: 1 },
        }),
      STRUCTURAL,
    ],
  ])("is refused when it %s", (_, make, code) => expect(make).toThrow(code));
});

describe("applying a change to the host's copy", () => {
  // The recorded old value is always "one", whatever the host holds when the change is applied.
  const toText = (content: string) =>
    build([withData(reply, { responseContent: [{ type: "raw_text", content }] })]);

  it("leaves everything beside it the same object", () => {
    const applied = applyMutationToSnapshot(base, toText("two"));
    expect(applied.changed).toBe(true);
    expect(applied.messages[0]).toBe(root);
    expect(applied.messages[1].messageData).toMatchObject({
      responseContent: [{ type: "raw_text", content: "two" }],
    });
    // The message that the change was built from must still hold its old text.
    expect(reply.messageData).toMatchObject({ responseContent: [{ type: "raw_text", content: "one" }] });
  });

  it("has nothing to do when the host holds the new value already", () => {
    const held = {
      ...base,
      messages: [root, withData(reply, { responseContent: [{ type: "raw_text", content: "two" }] })],
    };
    // The recorded old value no longer matches here, but the new one does, and that is compared
    // first.
    expect(applyMutationToSnapshot(held, toText("two")).changed).toBe(false);
  });

  // Extends the history to a, b, c in a single line, so that deletions can hit a leaf or a message
  // with a child.
  const third = message("c", "b");
  const longer = {
    ...base,
    messages: [root, { ...reply, children_id: ["c"] }, third],
    activeBranchPath: ["a", "b", "c"],
  };
  const removal = (ids: string[], after: string[]) =>
    buildConversationMutation(longer, [], {
      deletedMessageIds: ids,
      activePath: { before: longer.activeBranchPath, after },
    });

  it("deletes messages with their path, and those that are gone already", () => {
    // The change itself never mentions the children of "a". Its list becomes empty as a result of
    // the deletion.
    const applied = applyMutationToSnapshot(longer, removal(["b", "c"], ["a"]));
    expect(applied).toMatchObject({ messages: [{ id: "a", children_id: [] }], activeBranchPath: ["a"] });
    // The host has already lost both messages and has the shorter path, so each step is skipped.
    const gone = { ...base, messages: [{ ...root, children_id: [] }], activeBranchPath: ["a"] };
    expect(applyMutationToSnapshot(gone, removal(["b", "c"], ["a"])).changed).toBe(false);
  });

  // In the first case, the host's empty list is neither the old nor the new value, and its length
  // rules out a merge. In the last one, the path is left out on purpose, so "c" would be deleted
  // but still be on the active path.
  it.each<[string, () => unknown]>([
    [
      "a field holds something else",
      () =>
        applyMutationToSnapshot(
          { ...base, messages: [root, withData(reply, { responseContent: [] })] },
          toText("two"),
        ),
    ],
    ["a message is gone", () => applyMutationToSnapshot({ ...base, messages: [root] }, toText("two"))],
    ["a child would stay behind", () => applyMutationToSnapshot(longer, removal(["b"], ["a"]))],
    [
      "the path has moved on",
      () => applyMutationToSnapshot({ ...longer, activeBranchPath: ["a"] }, removal(["c"], ["a", "b"])),
    ],
    [
      "a deleted message would stay on the path",
      () => applyMutationToSnapshot(longer, { updates: [], deletes: removal(["c"], []).deletes }),
    ],
  ])("conflicts when %s", (_, apply) => expect(apply).toThrow(CONFLICT));

  it("keeps a tool payload that only the host changed", () => {
    const event = (payload: { out: number }): ResponseContentItem => ({
      type: "tool_event",
      content: { eventType: "call", toolName: "Bash", toolCallId: "t", payload, timestamp: "now" },
    });
    const text: ResponseContentItem = { type: "raw_text", content: "more" };
    const before = withData(reply, { responseContent: [event({ out: 1 })] });
    // The window adds a text after the event and still knows the payload 1, while the host has
    // already replaced it with 2.
    const change = buildConversationMutation({ ...base, messages: [root, before] }, [
      withData(reply, { responseContent: [event({ out: 1 }), text] }),
    ]);
    const onHost = (content: ResponseContentItem[]) => ({
      ...base,
      messages: [root, withData(reply, { responseContent: content })],
    });
    // Both survive: the payload 2 from the host and the text from the window.
    expect(
      applyMutationToSnapshot(onHost([event({ out: 2 })]), change).messages[1].messageData,
    ).toMatchObject({
      responseContent: [event({ out: 2 }), text],
    });
    // Three items on the host against one in the recorded state can't be paired by position.
    expect(() => applyMutationToSnapshot(onHost([event({ out: 2 }), text, text]), change)).toThrow(CONFLICT);
  });

  // Both changes start from "one". After the first, the host holds "two", so the second fits only
  // once it has been rebased on the first.
  it("lets the later of two changes made from the same state win", () => {
    const first = toText("two");
    const second = toText("three");
    const committed = applyMutationToSnapshot(base, first);
    expect(() => applyMutationToSnapshot(committed, second)).toThrow(CONFLICT);
    const after = applyMutationToSnapshot(committed, rebaseMutation(second, [first]));
    expect(after.messages[1].messageData).toMatchObject({
      responseContent: [{ type: "raw_text", content: "three" }],
    });
  });
});

// The last column is the expected error, or null if the history is valid. The path ["b"] fails
// because its first message has a parent.
it.each<[string, ChatMessage[], string[], string | null]>([
  ["an empty history", [], [], null],
  ["a path from root to leaf", base.messages, ["a", "b"], null],
  ["messages without a path", base.messages, [], "Invalid conversation lineage"],
  ["two messages with one id", [root, root], ["a"], "Invalid conversation lineage"],
  [
    "a path that begins in the middle",
    base.messages,
    ["b"],
    "Conversation lineage does not match its messages",
  ],
  [
    "a path to an unknown message",
    base.messages,
    ["a", "x"],
    "Conversation lineage does not match its messages",
  ],
])("judges %s", (_, messages, path, error) => {
  // In the valid cases there is nothing to expect, since an error thrown here fails the test by
  // itself.
  if (error) expect(() => validateConversationLineage(messages, path)).toThrow(error);
  else validateConversationLineage(messages, path);
});
