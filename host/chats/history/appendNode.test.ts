/*
 * Builds small trees of messages by hand, adds one message to each with `appendNode`, and checks
 * the branch that is then shown. The cases cover where a message goes when it names its parent,
 * names none, or is a summary, and when it is refused or ignored. Nothing is written to a disk
 * here.
 */
import { expect, it } from "vitest";
import type { ChatMessage } from "../../../contract";
import { appendNode } from "./appendNode";
import type { HistoryContent, HistoryState } from "./historyState";
import { checkLineage } from "./lineage";
import { message, tree } from "./testTree";

/**
 * Only the covered ids matter to `appendNode`, so the rest of the message data is left out and the
 * type is forced.
 */
const summary = (covered: string[], parent: string) =>
  message("c1", parent, {
    isCompact: true,
    messageData: {
      compactedRange: { compactedMessageIds: covered },
    } as unknown as ChatMessage["messageData"],
  });

// In the third case `u3` names no parent and the shown branch ends with the question `u2`, so it
// takes `u2`'s parent `a1`. In the last case the summary names `a1` but is put below `u2`, the end
// of the branch.
it.each<[string, HistoryState, ChatMessage, number | undefined, string[]]>([
  ["the first message", tree([]), message("u1", null), undefined, ["u1"]],
  [
    "a second answer to an earlier question",
    tree(["u1", "a1", "u2"], message("u1", null), message("a1", "u1"), message("u2", "a1")),
    message("a2", "u1"),
    undefined,
    ["u1", "a2"],
  ],
  [
    "what the user writes after an answer that was removed",
    tree(["u1", "a1", "u2"], message("u1", null), message("a1", "u1"), message("u2", "a1")),
    message("u3", null),
    undefined,
    ["u1", "a1", "u3"],
  ],
  [
    "a summary of older messages, made while the chat went on",
    tree(["u1", "a1", "u2"], message("u1", null), message("a1", "u1"), message("u2", "a1")),
    summary(["u1", "a1"], "a1"),
    3,
    ["u1", "a1", "u2", "c1"],
  ],
])("shows %s at the end of the path", (_what, now, node, expectedRevision, path) => {
  const next = appendNode(now, { message: node, expectedRevision });
  expect(next?.activeBranchPath).toEqual(path);
  expect(() => checkLineage(next as HistoryContent)).not.toThrow();
});

it("refuses a message without its parent, and a summary of a branch that was left", () => {
  const now = tree(["u1", "a2"], message("u1", null), message("a1", "u1"), message("a2", "u1"));
  expect(() => appendNode(now, { message: message("u9", "gone") })).toThrow("another version of this chat");
  // `a1` is in the tree but not on the shown path `u1`, `a2`, so the summary covers a message that
  // the user no longer sees.
  const left = { message: summary(["u1", "a1"], "a1"), expectedRevision: 6 };
  expect(() => appendNode(now, left)).toThrow("CHAT_HISTORY_STALE_REVISION");
  // A known id changes nothing, even if its message is on a branch that isn't shown.
  expect(appendNode(now, { message: message("a1", "u1") })).toBeUndefined();
});

it("keeps the text that an answer was made from with the question", () => {
  const now = tree(["u1"], message("u1", null));
  const next = appendNode(now, {
    message: message("a1", "u1"),
    parentVariant: { text: "before the edit", createdAt: "", llmTextOverride: "for the model" },
  });
  // The variant is filed under the reply's id. `createdAt` isn't compared, because `appendNode`
  // replaces it with the current time.
  expect(next?.messages[0].message).toMatchObject({
    children_id: ["a1"],
    messageData: {
      variants: {
        original: { text: "u1" },
        a1: { text: "before the edit", llmTextOverride: "for the model", isDefault: false },
      },
    },
  });
});
