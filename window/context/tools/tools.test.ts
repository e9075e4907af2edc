// @vitest-environment happy-dom
import { expect, it, onTestFinished } from "vitest";
import type { ToolPayload } from "../../../contract";
import { chatOf, said, used } from "../testing/replies";
import { mediaRefPath } from "./chatFolders";
import { createCondensedRepresentation } from "./explorationTools";
import { shortResult, toldResult } from "./historyResult";
import { mediaBlockStubText } from "./mediaStubs";
import { toolResultPayloadToText } from "./payloadText";
import { extractImagesFromToolResult, stubMediaInToolResult } from "./resultImages";
import { ToolCallClassifier } from "./ToolCallClassifier";
import { isToolResultError, toolErrorMessage, toolErrorResultJson } from "./toolErrors";
import { touchedPathsOfWriteTools } from "./touchedPaths";

const long = (length: number) => "x".repeat(length);
/**
 * A shortened text keeps 500 characters, 250 from each end. Of 501 characters, 1 is omitted, and
 * of 600, 100 are.
 */
const cut = (omitted: number, half = 250) => `${long(half)}…[${omitted} chars omitted]…${long(half)}`;
/**
 * The 4096 characters stand for 3072 bytes, which the notes below show as ~3KB.
 */
const screenshot = {
  type: "image",
  source: { type: "base64", media_type: "image/png", data: "A".repeat(4096) },
  metadata: { imagePath: "/shots/a.png" },
};

const reads = { toolName: "Read", args: { path: "a.md" } };
// 500 characters still fit and 501 don't. A failed read is cut in the middle like other output,
// because only a successful one may be replaced by a note. The note itself is used only where it
// saves space, so "ab" stays as it is. The Bash output gets a note because its payload names a
// file with the whole text.
it.each<[string, object, string]>([
  ["a result that fits", { text: long(500) }, long(500)],
  ["a long result", { text: long(501) }, cut(1)],
  ["a long failure", { ...reads, text: long(600), isError: true }, cut(100)],
  [
    "a read",
    { ...reads, text: long(3072) },
    "[Read: a.md — re-read before editing; not shown: 3 KB, 1 line omitted]",
  ],
  ["a read that is shorter than its note", { ...reads, text: "ab" }, "ab"],
  [
    "a long output that lies in a file",
    { text: long(2048), payload: { raw: { outputFile: "/p/.vantre/chats/chat-1/tool-output/a.txt" } } },
    "[Bash: unknown — not shown: 2 KB, 1 line omitted; full output: /p/.vantre/chats/chat-1/tool-output/a.txt]",
  ],
])("tells %s in its short form", (_, result, text) => {
  // The row is spread last, so it overrides the Bash defaults.
  expect(shortResult({ toolName: "Bash", args: {}, text: "", ...result })).toBe(text);
});

// The rows follow the order in which toldResult decides: the stored words win over raw, an error
// comes before what was printed, and an empty result still gives the model something to read. A
// list of pictures gives one note for each, on separate lines.
it.each<[string, ToolPayload, string]>([
  ["in the words that the model read", { raw: { stdout: "a" }, told: "b" }, "b"],
  ["as a command printed it", { raw: { stdout: "a\n", stderr: "b" } }, "a\nb"],
  ["as a failure", { error: "no", printed: "a" }, "no\na"],
  ["without words", { raw: "" }, "(no output)"],
  [
    "as pictures",
    { raw: [screenshot, screenshot] },
    Array(2).fill("[Image attachment: /shots/a.png (~3KB) — use Read tool to view again]").join("\n"),
  ],
])("tells a result %s", (_, payload, text) => {
  expect(toldResult(payload)).toBe(text);
});

it("reads failures in every form that tools give them", () => {
  // The empty validationError must not hide the error after it.
  expect(toolErrorMessage({ validationError: "", error: { message: "no" } })).toBe("no");
  expect(toolErrorMessage({ result: { error: true } })).toBe("tool_error");
  expect(isToolResultError({ error: false, raw: "fine" })).toBe(false);
  // A list isn't a payload, so an error inside one of its items doesn't make the whole call a
  // failure.
  expect(isToolResultError([{ error: "in a list" }])).toBe(false);
  expect(JSON.parse(toolErrorResultJson("tool_cancelled_by_user")).message).toMatch(/^The user cancelled/);
  // The args field marks this as a stored call, so only its raw value is converted.
  expect(toolResultPayloadToText({ args: {}, raw: { a: 1 } })).toBe('{"a":1}');
  // The error wins over raw. JSON.stringify drops the undefined message and printed fields, which
  // is why only error is left.
  expect(toolResultPayloadToText({ error: "no", raw: "yes" })).toBe('{"error":"no"}');
});

it("finds and stubs pictures inside batches, and leaves the result itself alone", () => {
  // The picture in more lies outside the results, so one image is expected below, not two. The
  // plain text in b has no output and must pass through unchanged.
  const batch = { _batch: true, results: { a: { output: screenshot }, b: "text" }, more: screenshot };
  expect(extractImagesFromToolResult(batch)).toEqual([
    { base64Data: "A".repeat(4096), filePath: "/shots/a.png", mimeType: "image/png" },
  ]);
  expect(stubMediaInToolResult(batch)).toMatchObject({
    results: { a: { output: { content: expect.stringContaining("/shots/a.png") } }, b: "text" },
  });
  // The stub is made on a copy, so the data in the original batch keeps its full length.
  expect(batch.results.a.output.source.data).toHaveLength(4096);
});

it("says where a picture of the chat is found", () => {
  const source = {
    type: "file_ref" as const,
    projectPath: "C:\\p",
    chatId: "1",
    mediaRef: "a.png",
    media_type: "image/png",
  };
  // The block has no name, so the label falls back to mediaRef. The backslash of the Windows path
  // comes out as a forward slash.
  expect(mediaBlockStubText({ type: "image", source })).toBe(
    "[Image attachment: a.png (image/png, location: C:/p/.vantre/chats/chat-1/media/a.png) — use Read tool to view again]",
  );
});

// The first text is JSON, so its windows are counted. The second isn't, so its filled lines are
// counted and the blank one is left out. The third tool has no wording of its own, and its result
// is too short for a stub to save space.
it.each([
  ["DiscoverScreenshotTargets", '{"windows":[1,2,3]}', "[DiscoverScreenshotTargets: 3 targets found]"],
  ["DiscoverScreenshotTargets", "a\n \nb", "[DiscoverScreenshotTargets: 2 targets found]"],
  ["mcp__web__fetch", "short", "[mcp__web__fetch: completed]"],
])("condenses %s of %j", (name, result, line) => {
  expect(createCondensedRepresentation({ name, result })).toBe(line);
});

it("tells calls that mattered from those that only looked", () => {
  // Each call meets a different rule. The answer names a file found by the Grep, b.md is the last
  // lookup before the answer, and Bash is an action by its name. Only a.md is neither mentioned
  // nor last, so it alone is exploration.
  const messages = chatOf("Look", [
    used("named", "Grep", { raw: "lib/util.py:3: def f" }),
    used("first", "Read", { raw: "x", args: { path: "a.md" } }),
    used("last", "Read", { raw: "x", args: { path: "b.md" } }),
    used("shell", "Bash"),
    said("It is in lib/util.py."),
  ]);
  const categories = [...ToolCallClassifier.classifyToolCalls({ messages }).values()].map(
    ({ toolCallId, category }) => `${toolCallId} ${category}`,
  );
  expect(categories).toEqual(["named resolution", "first exploration", "last resolution", "shell action"]);
});

// The path is trimmed, and the words "successfully created" count for Write but not for the edit
// tool. Of seven files, the first five are listed. Bash gives no paths, even with a path argument.
it.each([
  ["Write", { path: " a.md " }, "File successfully created", ["created a.md"]],
  ["mcp__fs__edit", { file_path: "a.md" }, "successfully created", ["modified a.md"]],
  [
    "Edit",
    { files: Array.from({ length: 7 }, (_, index) => ({ path: `${index}` })) },
    "",
    "01234".split("").map((n) => `modified ${n}`),
  ],
  ["Bash", { path: "a.md" }, "", []],
])("%s of %j touches %j", (name, args, result, touched) => {
  expect(touchedPathsOfWriteTools(name, args, result).map(({ path, state }) => `${state} ${path}`)).toEqual(
    touched,
  );
});

it("finds the attachments of a profile, whose chats lie in a folder of their own", () => {
  // The profile is read on each call, so setting it after the import still takes effect.
  Object.assign(window, { vantreDataProfile: "guest" });
  // The window is shared by the tests in this file, so without this reset a later test would look
  // for its chats in the guest folder.
  onTestFinished(() => void Object.assign(window, { vantreDataProfile: undefined }));
  const media = { projectPath: "C:\\app", chatId: "7", mediaRef: "x.png" };
  expect(mediaRefPath(media)).toBe("C:/app/.vantre/chats.guest/chat-7/media/x.png");
});
