/*
 * Tests which histories `checkLineage` refuses, and which path `pathForSelections` takes through a
 * small tree with two roots. Each refused case gives part of the expected error, which keeps the
 * two kinds of failure apart.
 */
import { expect, it } from "vitest";
import type { ChatMessage } from "../../../contract";
import { checkLineage, pathForSelections } from "./lineage";
import { StoredMessage } from "./storedMessage";
import { message, tree } from "./testTree";

it.each<[string, string[], ChatMessage[], string]>([
  ["an id that occurs twice", ["u1"], [message("u1", null), message("u1", null)], "Invalid"],
  ["messages that show nothing", [], [message("u1", null)], "Invalid"],
  ["a path that starts in the middle", ["a1"], [message("a1", "u1")], "does not match"],
  [
    "a child that its parent doesn't know",
    ["u1", "a1"],
    [message("u1", null), message("a1", "u1")],
    "does not match",
  ],
  ["a path to nowhere", ["u1"], [], "does not match"],
])("refuses %s", (_what, activeBranchPath, messages, error) => {
  expect(() => checkLineage({ activeBranchPath, messages: messages.map(StoredMessage.of) })).toThrow(error);
});

it("follows the chosen children and else the newest, from the root that is shown", () => {
  const now = tree(
    ["u1"],
    message("u1", null),
    message("a1", "u1"),
    message("a2", "u1"),
    message("u9", null),
  );
  expect(pathForSelections(now, {})).toEqual(["u1", "a2"]);
  expect(pathForSelections(now, { u1: "a1" })).toEqual(["u1", "a1"]);
  // No child of u1 has the id `gone`, so this choice has no effect and the newest child follows.
  expect(pathForSelections(now, { u1: "gone" })).toEqual(["u1", "a2"]);
  // An empty path gives no root to begin at, so the newest message without a parent is taken.
  expect(pathForSelections({ ...now, activeBranchPath: [] }, {})).toEqual(["u9"]);
});
