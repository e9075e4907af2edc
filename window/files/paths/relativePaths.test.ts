/*
 * Checks the path functions with both separators, trailing separators and differing letter case.
 */
import { expect, it } from "vitest";
import {
  isPathInside,
  pathBaseName,
  rebasePathSeparators,
  relativePathWithin,
  toRelativePath,
} from "./relativePaths";

// "/work/app2" merely starts with the same letters as "/work/app", so that path comes back whole.
it.each([
  ["C:\\work\\app\\src\\a.ts", "c:\\work\\app\\", "/", "src/a.ts"],
  ["/work/app2/x", "/work/app", "/", "/work/app2/x"],
  ["/work/app/", "/work/app", "/", ""],
  ["/work/x", "/", "\\", "work\\x"],
])("%s below %s with %s is %j", (path, root, separator, relative) => {
  expect(toRelativePath(path, root, separator)).toBe(relative);
});

// The root itself and an empty root give null, and results use forward slashes.
it.each([
  ["/a/b", "/a//", "b"],
  ["/a", "/a/", null],
  ["\\a\\b\\c", "\\a", "b/c"],
  ["/a/b", "", null],
])("%s within %s is %j", (path, root, relative) => {
  expect(relativePathWithin(path, root)).toBe(relative);
});

it("compares letter case only where paths have slashes", () => {
  expect(isPathInside("C:\\Work\\App\\x", "c:\\work\\app", "\\")).toBe(true);
  expect(isPathInside("/Work/x", "/work", "/")).toBe(false);
  // A folder doesn't count as inside itself, even if the root ends with a slash.
  expect(isPathInside("/work", "/work/", "/")).toBe(false);
  expect(isPathInside(" ", "/", "/")).toBe(false);
});

it("rewrites separators below the root only", () => {
  // The part up to the root takes the root's spelling, so "c:" becomes "C:".
  expect(rebasePathSeparators("c:/work/app/src/a.ts", "C:\\work\\app\\", "\\")).toBe(
    "C:\\work\\app\\src\\a.ts",
  );
  expect(rebasePathSeparators("/other/a", "/work", "\\")).toBe("/other/a");
});

it("takes the last segment at either separator", () => {
  expect(["/a/b.c//", "C:\\x\\y", "name", "/"].map(pathBaseName)).toEqual(["b.c", "y", "name", ""]);
});
