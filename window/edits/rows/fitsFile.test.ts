// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import type { ChatDiffs, FileDiff } from "../fileDiffs/types";
import { fitsFile } from "./fitsFile";

/**
 * An empty `search` makes an edit that creates the file, and an empty `replace` one that only
 * removes text.
 */
const edit = (messageId: string, search = "old", replace = "new"): FileDiff => ({
  diffId: { chatId: "chat", messageId, filepath: "a.ts" },
  fileEditDescription: "Change it",
  rawSearchReplaceText: `<<<<<<< SEARCH\n${search}\n=======\n${replace}\n>>>>>>> REPLACE`,
  status: "done",
});
/**
 * A Map keeps insertion order, so the last argument is the latest message.
 */
const messages = (...diffs: FileDiff[]): ChatDiffs =>
  new Map(diffs.map((diff) => [diff.diffId.messageId, { fileDiffs: [diff], _actionStack: [] }]));

/**
 * Answers null for other paths, so the cases also check that the project path is joined to the
 * edit's path.
 */
function openFile(text: string | null): void {
  const host = createFakeTransport();
  host.answer("read-file-content", (path: string) => (path === "/app/a.ts" ? text : null));
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
}

// The file doesn't contain "old", so the edit could not be applied; true shows that the text had
// no say.
test("the latest edit of a file needs no look at it", async () => {
  openFile("other");
  const diff = edit("2");
  expect(await fitsFile(diff, "accept", messages(edit("1"), diff), "/app")).toBe(true);
});

// Undo searches for the replacement, even inside a word: "new" is found in "a newer one".
test.each([
  ["accept", edit("1"), "old text", true],
  ["accept", edit("1"), "other", false],
  ["accept", edit("1"), null, false],
  ["accept", edit("1", ""), null, true],
  ["undo", edit("1"), "a new text", true],
  ["undo", edit("1"), "a newer one", true],
  ["undo", edit("1"), "other", false],
  ["undo", edit("1", "old", ""), "rest", false],
  ["undo", edit("1"), null, false],
] as const)("%s of an older edit, case %#", async (action, diff, text, fits) => {
  // The edit named "later" touches the same file, which forces the look at its text.
  openFile(text);
  expect(await fitsFile(diff, action, messages(diff, edit("later")), "/app")).toBe(fits);
});
