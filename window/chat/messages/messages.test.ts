// @vitest-environment happy-dom

import { describe, expect, it } from "vitest";
import type { AssistantMessageData, ResponseContentItem } from "../../../contract";
import { formatExpandedCommand } from "../commands/expandCommand";
import { message } from "../testing/fakeChatHost";
import { computeActiveBranchPath, pathToMessage } from "./branches";
import { collectEvictedToolCallIds, markToolResultsEvictedInData } from "./evictionMarks";
import {
  dedupeFileDiffs,
  findFileDiffForToolCall,
  legacyToolCallId,
  toProjectRelativePath,
} from "./fileDiffs";
import { convertBlocksToSegments } from "./segments";
import type { StreamBlock, ToolBlockData } from "./streamBlocks";
import { upgradeStoredMessage } from "./upgradeStored";
import { getUserMessageText } from "./userMessageText";

const at = (time: number) => ({ timestamp: new Date(time) });

describe("the path that a chat shows", () => {
  // There are two roots, and "a" is the newer one. "b" and "c" have the same time, and the path is
  // expected to take "c", the later in the list. "lost" is a child id without a message.
  const tree = [
    message("old", null, at(1)),
    message("a", null, { ...at(2), children_id: ["b", "c", "lost"] }),
    message("b", "a", at(3)),
    message("c", "a", { ...at(3), children_id: ["d"] }),
    message("d", "c", at(4)),
  ];
  it.each([
    ["the newest root and children", {}, ["a", "c", "d"]],
    ["the selected child", { a: "b" }, ["a", "b"]],
    ["the newest child in place of a lost one", { a: "lost" }, ["a", "c", "d"]],
  ])("leads along %s", (_, selections, path) => {
    expect(computeActiveBranchPath(tree, selections)).toEqual(path);
  });

  // Each of the two messages names the other as its parent, so neither is a root, and following
  // the links has no natural end. The path up from "x" must stop before it meets "x" again.
  it("takes a list without a root as it is, and ends where messages go in a circle", () => {
    const circle = [message("x", "y", { children_id: ["y"] }), message("y", "x", { children_id: ["x"] })];
    expect(computeActiveBranchPath(circle)).toEqual(["x", "y"]);
    expect(pathToMessage(circle, "x")).toEqual(["y", "x"]);
  });
});

describe("the segments of a streamed reply", () => {
  const tool = (order: number, data: ToolBlockData): StreamBlock => ({ type: "tool", order, data });
  const file = (filepath: string, content: string, toolCallId?: string): StreamBlock => ({
    type: "file",
    order: 0,
    content,
    data: { filepath, toolCallId },
  });
  // Reduces each segment to what the cases compare: name and text of an edit, type and id of a
  // tool event, otherwise the content.
  const summary = (blocks: StreamBlock[]) =>
    convertBlocksToSegments(blocks).map((segment) => {
      if (segment.type === "file_edit") return `${segment.content.filename}=${segment.content.editContent}`;
      if (segment.type === "tool_event") return `${segment.content.eventType} ${segment.content.toolCallId}`;
      return segment.content;
    });

  // In the first case, both spellings of src/a.ts in call "t" share a key, so 3 replaces 1 and
  // stands at its own place after b.ts. Call "u" makes another key, so 4 stays too. In the second
  // case, the result outranks start and call in whatever order they come, while start and delta
  // rank equal, so the earlier start stays.
  it.each<[string, StreamBlock[], unknown[]]>([
    [
      "the last edit of a file in one call, where that stands",
      [
        file("src\\a.ts", "1", "t"),
        file("src//b.ts", "2"),
        file("src/a.ts", "3", "t"),
        file("src/a.ts", "4", "u"),
      ],
      ["b.ts=2", "a.ts=3", "a.ts=4"],
    ],
    [
      "the furthest event of a tool call, and the first among equals",
      [
        tool(1, { eventType: "start", toolCallId: "t" }),
        tool(2, { eventType: "result", toolCallId: "t" }),
        tool(3, { eventType: "call", toolCallId: "t" }),
        tool(4, { eventType: "start", toolCallId: "u" }),
        tool(5, { eventType: "delta", toolCallId: "u" }),
      ],
      ["result t", "start u"],
    ],
    [
      "no empty text",
      [
        { type: "raw", order: 1, content: "" },
        { type: "raw", order: 2, content: "x" },
      ],
      ["x"],
    ],
  ])("hold %s", (_, blocks, expected) => expect(summary(blocks)).toEqual(expected));
});

describe("evicted tool results", () => {
  const result = (toolCallId: string, evicted = false): ResponseContentItem => ({
    type: "tool_event",
    content: { eventType: "result", toolName: "Read", toolCallId, payload: {}, timestamp: "", evicted },
  });
  // "a" is already marked. There is no toolResults list, so these checks cover the marks on
  // events.
  const data = { responseContent: [result("a", true), result("b"), result("c")] } as AssistantMessageData;

  it("are marked once, and a reply without news stays the object it was", () => {
    // "x" belongs to no result, so it is missing from the matched ids. "a" and "b" are matched,
    // and the new mark on "b" alone sets changed.
    const marked = markToolResultsEvictedInData(data, new Set(["a", "b", "x"]), (content) => content);
    expect(marked).toMatchObject({ changed: true, matchedIds: new Set(["a", "b"]) });
    expect(collectEvictedToolCallIds(marked.data)).toEqual(new Set(["a", "b"]));
    expect(marked.data.responseContent[2]).toBe(data.responseContent[2]);
    const again = markToolResultsEvictedInData(data, new Set(["a"]), (content) => content);
    expect(again).toEqual({ data, changed: false, matchedIds: new Set(["a"]) });
  });
});

describe("file diffs of a reply", () => {
  const diff = (filepath: string, toolCallId?: string, status = "done") => ({
    diffId: { filepath, toolCallId },
    status,
  });
  const fileDiffs = [diff("src/App.tsx", "t1"), diff("./src/main.ts"), diff("lib/util.ts")];

  // The last column is an index in fileDiffs, and -1 reads undefined, which means no match. A diff
  // with a call id is found by that id alone, so the second row fails despite its equal path. In
  // the third row "t9" isn't "t1", but src/main.ts ends with /main.ts. The last row has neither
  // path nor call, so the resolved path isn't tried.
  it.each([
    ["src/App.tsx", "t1", undefined, 0],
    ["src/App.tsx", undefined, undefined, -1],
    ["main.ts", "t9", undefined, 1],
    ["/work/src/main.ts", undefined, undefined, 1],
    ["x.ts", undefined, "lib/util.ts", 2],
    [undefined, undefined, "lib/util.ts", -1],
  ])("are found for %s in call %s", (path, toolCallId, resolved, index) => {
    expect(findFileDiffForToolCall({ fileDiffs }, path, toolCallId, resolved)).toBe(fileDiffs[index]);
  });

  it("are listed once each, without those that the text shows", () => {
    // Error and save-conflict rank equal, so the first stays, while done outranks streaming, which
    // has no rank of its own. "c" belongs to a call outside the given set, "d" is exempt from that
    // check by its legacy id, and "e" is already shown.
    const error = diff("a", "t", "error");
    const done = diff("b", "t", "done");
    const diffs = [
      error,
      diff("a", "t", "save-conflict"),
      diff("b", "t", "streaming"),
      done,
      diff("c", "other"),
      diff("d", "legacy:1"),
      diff("e"),
    ];
    expect(dedupeFileDiffs(diffs, new Set(["e"]), new Set(["t"]))).toEqual([error, done, diffs[5]]);
    expect(dedupeFileDiffs(undefined, new Set())).toEqual([]);
  });

  // In the expected text, \x000 is NUL followed by the digit 0. Writing \0 before a digit would
  // make an octal escape, which modules don't allow.
  it("have stable names for edits without a call", () => {
    // FNV-1a of "m", NUL, "a.ts", NUL, "0"
    expect(legacyToolCallId("m", "a.ts", 0)).toBe(`legacy:${fnv1a("m\0a.ts\x000").toString(36)}`);
    expect(legacyToolCallId("m", "a.ts", 1)).not.toBe(legacyToolCallId("m", "a.ts", 0));
  });

  // The first path differs from its project in slashes and in case. The second shares just the
  // beginning of a folder name, so it isn't inside the project.
  it.each([
    ["c:\\Work\\App\\src\\a.ts", "C:/Work/App", "src/a.ts"],
    ["/work/app-two/a.ts", "/work/app", "/work/app-two/a.ts"],
    [undefined, "/work", undefined],
  ])("show %s relative to the project", (path, project, shown) => {
    expect(toProjectRelativePath(path, project)).toBe(shown);
  });
});

/**
 * Calculates the hash in another way than legacyToolCallId, with big integers modulo 2^32 in place
 * of Math.imul. It takes UTF-8 bytes, not UTF-16 units, and the two agree for ASCII texts like the
 * one tested.
 */
function fnv1a(text: string): bigint {
  let hash = 2166136261n;
  for (const character of Buffer.from(text)) hash = ((hash ^ BigInt(character)) * 16777619n) % 2n ** 32n;
  return hash;
}

// An expanded command must read as the user typed it, without the added "Do it.". The second text
// looks similar but has no slash, and stays whole.
it.each([
  [formatExpandedCommand("/fix 12\n\nThe rest", "fix", "Do it."), "/fix 12\n\nThe rest"],
  ["fix 12\n\nThe rest", "fix 12\n\nThe rest"],
])("reads the text of a user message: %j", (text, shown) => {
  expect(getUserMessageText(message("a", null, { text }))).toBe(shown);
});

describe("messages of older versions", () => {
  it("get attachments of today's form, and keep what those of today hold", () => {
    const today = { name: "b.pdf", fileType: "application/pdf", fileSize: 2, textRef: "text" };
    const old = message("a", null);
    Object.assign(old.messageData, { fileAttachments: [{ fileName: "a.pdf", size: 3 }, today] });
    expect(upgradeStoredMessage(old).messageData).toMatchObject({
      fileAttachments: [{ name: "a.pdf", path: "", fileType: "application/pdf", fileSize: 3 }, today],
    });
    // With no attachments to upgrade, the very same object must come back, not a copy.
    const plain = message("a", null);
    expect(upgradeStoredMessage(plain)).toBe(plain);
  });
});
