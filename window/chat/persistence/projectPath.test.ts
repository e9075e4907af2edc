/*
 * Checks that spellings of a path share a key, with `C:\Work\` becoming `c:/work`, while the
 * storage form keeps letter case and disk roots keep their slash.
 */
import { expect, it } from "vitest";
import { isSameProjectPath, normalizeProjectPath, toStoragePath } from "./projectPath";

it("knows a project however its path is written, also the root of a disk", () => {
  const keys = ["/a//b/", "/", "C:\\", "C:\\Work\\", "\\\\Server\\Share\\"].map(normalizeProjectPath);
  expect(keys).toEqual(["/a/b", "/", "c:/", "c:/work", "//server/share"]);
  expect(["/a/b/", "/", "C:\\"].map(toStoragePath)).toEqual(["/a/b", "/", "C:/"]);
  expect([isSameProjectPath("/", "/"), isSameProjectPath("/", "")]).toEqual([true, false]);
});
