/*
 * Tests the search for Windows on any system, since platform, environment and file check are
 * passed in.
 */
import { expect, it } from "vitest";
import { findBash } from "./findBash";

/**
 * If "." weren't filtered out, it would lead to "git.exe" and "..\bin\bash.exe" in the third case.
 */
const env = { PATH: ".;C:\\Windows\\System32;D:\\Git\\cmd", ProgramFiles: "C:\\Programs" };

it.each([
  [
    "beside the git of the path",
    ["D:\\Git\\cmd\\git.exe", "D:\\Git\\bin\\bash.exe"],
    "D:\\Git\\bin\\bash.exe",
  ],
  ["where Git usually lies", ["C:\\Programs\\Git\\bin\\bash.exe"], "C:\\Programs\\Git\\bin\\bash.exe"],
  [
    "never in the system or the open folder",
    ["C:\\Windows\\System32\\bash.exe", "git.exe", "..\\bin\\bash.exe"],
    undefined,
  ],
])("finds bash on Windows %s", (_where, files, bash) => {
  expect(findBash({ platform: "win32", env }, (path) => files.includes(path))).toBe(bash);
});
