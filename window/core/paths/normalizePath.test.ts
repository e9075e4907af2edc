/*
 * Fixes the normal form of paths for both separators, then the choice of form by platform, and the
 * last segment used as a name.
 */
import { afterEach, expect, test, vi } from "vitest";
import { normalizePath, normalizePathForSeparator, pathBaseName } from "./normalizePath";

afterEach(() => vi.unstubAllGlobals());

// "c:notes.txt" is relative to the drive's current folder, so it gets no backslash. ".." can't
// climb above a network share, but leading ones in a relative path stay.
test.each([
  ["c:/work//app/./src/../lib/", "C:\\work\\app\\lib"],
  ["c:", "C:\\"],
  ["c:\\", "C:\\"],
  ["c:notes.txt", "c:notes.txt"],
  ["//server/share/a/../../b", "\\\\server\\share\\b"],
  ["//server", "\\\\server"],
  ["..\\a\\..\\..\\b", "..\\..\\b"],
  ["a\\..", ""],
  [".", ""],
  ["\\..\\a", "\\a"],
])("Windows form of %j", (path, normal) => {
  expect(normalizePathForSeparator(path, "\\")).toBe(normal);
});

// Here a backslash is an ordinary character of a name, and a value that isn't a string gives an
// empty path.
test.each([
  ["  /home//me/../you/ ", "/home/you"],
  ["/../a", "/a"],
  ["../a/..", ".."],
  ["/a\\b", "/a\\b"],
  ["///", "/"],
  ["", ""],
  [7, ""],
])("form with slashes of %j", (path, normal) => {
  expect(normalizePathForSeparator(path, "/")).toBe(normal);
});

test("a drive path takes the Windows form on every platform, another path the platform's", () => {
  vi.stubGlobal("window", { hostAPI: { platform: "linux", pathSep: "/" } });
  expect([normalizePath("d:/a/b"), normalizePath("/a/b/")]).toEqual(["D:\\a\\b", "/a/b"]);
  vi.stubGlobal("window", { hostAPI: { platform: "win32", pathSep: "\\" } });
  expect(normalizePath("/a/b")).toBe("\\a\\b");
});

// A root has no segment to name it, so it stands for itself.
test.each([
  ["c:/", "\\", "C:\\"],
  ["//server/share", "\\", "share"],
  ["/", "/", "/"],
  ["/a/b/", "/", "b"],
  ["", "/", ""],
])("last segment of %j", (path, separator, name) => {
  expect(pathBaseName(path, separator)).toBe(name);
});
