// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import type { ChatDiffs, FileDiff } from "../fileDiffs/types";
import { validateEditAction } from ".";

/**
 * File texts by absolute path. A path with no entry reads as null, which the cases below use for a
 * deleted file.
 */
let disk: Record<string, string>;

beforeEach(() => {
  disk = {};
  const host = createFakeTransport();
  host.answer("chat:staysInProject", () => true);
  host.answer("read-file-content", (path: string) => disk[path] ?? null);
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
});

/**
 * The defaults make a single pair that turns "old" into "new". Every edit made here is of a.ts, so
 * two of them with different message ids compete for the same file.
 */
const edit = (messageId: string, search = "old", replace = "new"): FileDiff => ({
  diffId: { chatId: "chat", messageId, filepath: "a.ts" },
  fileEditDescription: "Change it",
  rawSearchReplaceText: `<<<<<<< SEARCH\n${search}\n=======\n${replace}\n>>>>>>> REPLACE`,
  status: "done",
});
/**
 * The map keeps the order of the arguments, so the last diff belongs to the newest message.
 */
const messages = (...diffs: FileDiff[]): ChatDiffs =>
  new Map(diffs.map((diff) => [diff.diffId.messageId, { fileDiffs: [diff], _actionStack: [] }]));

/**
 * A "later" message that also edits a.ts is put after the diff, which makes the diff under test an
 * older one.
 */
const validate = (action: "accept" | "undo", diff: FileDiff) =>
  validateEditAction({ diffId: diff.diffId, action }, diff, messages(diff, edit("later")), "/app");

test("the latest edit of a file needs no look at it", async () => {
  const diff = edit("2");
  // The disk is still empty here, so a validation that read the file would end in "file_deleted"
  // instead of "success".
  const result = await validateEditAction(
    { diffId: diff.diffId, action: "accept" },
    diff,
    messages(edit("1"), diff),
    "/app",
  );
  expect(result).toEqual({ status: "success", isHistorical: false });
});

// Each row holds the action, the edit, the text on disk, the expected status, and the merged text
// or error type. Undo searches for the replacement and puts the searched text back, so "a newer
// one" becomes "a older one". An empty replacement gives undo nothing to find, while an empty
// search lets accept create a missing file.
test.each([
  ["accept", edit("1"), "old text", "revalidation_succeeded", "new text"],
  ["accept", edit("1"), "other", "revalidation_failed", "NO_MATCH"],
  ["accept", edit("1"), undefined, "file_deleted", "FILE_DELETED"],
  ["accept", edit("1", ""), undefined, "revalidation_succeeded", "new"],
  ["undo", edit("1"), "a new text", "revalidation_succeeded", "a old text"],
  ["undo", edit("1"), "a newer one", "revalidation_succeeded", "a older one"],
  ["undo", edit("1"), "other", "revalidation_failed", "NO_MATCH"],
  ["undo", edit("1", "old", ""), "rest", "revalidation_failed", "NO_MATCH"],
  ["undo", edit("1"), undefined, "file_deleted", "FILE_DELETED"],
] as const)("%s of an older edit, case %#", async (action, diff, text, status, outcome) => {
  // An undefined text leaves the path out, so that the file reads as missing and not as empty.
  if (text !== undefined) disk["/app/a.ts"] = text;
  const result = await validate(action, diff);
  expect([result.status, result.newDiff?.mergedContent ?? result.error?.type]).toEqual([status, outcome]);
});
