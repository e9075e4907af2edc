/*
 * Checks which values count as modes, and how records without a valid mode fall back.
 */
import { expect, it } from "vitest";
import { isValidPermissionMode, resolvePermissionMode } from "./permissionModes";

it("takes only whole numbers of the table as modes", () => {
  expect([0, 4, 2.5, "3", -1, 5, null].map(isValidPermissionMode)).toEqual([
    true,
    true,
    false,
    false,
    false,
    false,
    false,
  ]);
});

it("reads the mode of records old and new", () => {
  expect(resolvePermissionMode({ permissionMode: 0, fileEditingAllowed: true })).toBe(0);
  // 7 is no mode, so the flag decides. Only `true` itself gives 3.
  expect(resolvePermissionMode({ permissionMode: 7, fileEditingAllowed: true })).toBe(3);
  expect(resolvePermissionMode({ fileEditingAllowed: "yes" })).toBe(2);
});
