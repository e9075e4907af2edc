/*
 * Expects each forced `git clean` to give a reason, whose mention of chats depends on an `x` or
 * `X`.
 */
import { expect, it } from "vitest";
import { findDanger } from "./findDanger";

it.each([
  ["git clean -fdx", true],
  ["git clean -f -d -X", true],
  ["git clean -fd", false],
])("says of %s whether it deletes the project's chats", (command, isTold) => {
  const danger = findDanger(command, "/work/app");
  expect(danger).toContain("Deletes files");
  expect(danger?.includes("this project's chats")).toBe(isTold);
});
