/*
 * Checks how old tool results are cut down to one-line stubs. The cases go from reading a tool's
 * name, through the stub that is built from name, arguments and text, to the decision whether a
 * result may go at all. Each test calls the functions directly and shares nothing but the two
 * helpers below.
 */
import { expect, it } from "vitest";
import {
  buildEvictedToolResultStub,
  buildEvictionStubIfShorter,
  isEvictableToolResult,
  parseMcpToolName,
} from "./index";

/**
 * Builds equal lines, newline included. `repeat` drops fractions, so 16,384 characters in 160
 * lines become 101 letters and a newline each, 16,320 in all, which the stub still has to report
 * as 16 KB.
 */
const lines = (count: number, length: number) => `${"x".repeat(length / count - 1)}\n`.repeat(count);
const SPILLED = "/p/.vantre/chats/chat-1/tool-output/a.txt";

// A server name without a tool name isn't enough: in `mcp__srv__`, nothing follows the second
// separator, so the whole name is shown as that of an ordinary tool.
it.each([
  ["mcp__github__create_issue", "github", "create issue"],
  ["MCP__srv__read_file", "srv", "read file"],
  ["mcp__srv__", "", "mcp srv "],
  ["mcp__srv", "", "mcp srv"],
])("reads the tool name %j", (name, serverName, displayToolName) => {
  expect(parseMcpToolName(name)).toMatchObject({ serverName, displayToolName, isMcp: serverName !== "" });
});

it.each([
  [
    "ReadRange",
    { file_path: "docs/notes.md", start_line: 10, end_line: 40 },
    lines(60, 3000),
    "[Read: docs/notes.md:10-40 — re-read before editing; not shown: 3 KB, 60 lines omitted]",
  ],
  ["Read", { file_path: ["a", "b"] }, undefined, "[Read: a, b — re-read before editing; contents omitted]"],
  [
    "CheckTaskOutput",
    { task_id: "t1", offset: 200 },
    "x",
    "[CheckTaskOutput: t1 — not shown: 1 KB omitted; re-fetch via CheckTaskOutput task_id=t1 offset=200]",
  ],
  [
    "Bash",
    { command: "ls" },
    JSON.stringify({ stdout: "a\nb\n", stderr: "c", outputFile: SPILLED }),
    "[Bash: ls — not shown: 1 KB, 3 lines omitted]",
  ],
])("names what was left out of %s", (name, args, text, stub) => {
  expect(buildEvictedToolResultStub(name, args, text)).toBe(stub);
});

// Without this, a second pass would replace the size of the real result with the size of its stub.
it("leaves a stub as it is, with the size of what stood there", () => {
  for (const [tool, args] of [
    ["Read", { file_path: "a.ts" }],
    ["Grep", { pattern: "x" }],
  ] as const) {
    const stub = buildEvictedToolResultStub(tool, args, lines(160, 16_384));
    expect(stub).toContain("16 KB, 160 lines");
    expect(buildEvictedToolResultStub(tool, args, stub)).toBe(stub);
  }
});

it("leaves the news that came with a result", () => {
  const news = "\n\n<system-reminder>\nTaken back\n</system-reminder>";
  const shorten = (text: string) => buildEvictionStubIfShorter("Grep", { pattern: "x" }, text);
  const found = lines(160, 16_384);
  expect(shorten(found + news + news)).toBe(shorten(found) + news + news);
  // The result alone is shorter than its stub, and the length of the news must not tip the
  // balance.
  expect(shorten(`a.ts:1:x${news}`)).toBeUndefined();
});

it("keeps a result that its stub wouldn't shorten", () => {
  expect(buildEvictionStubIfShorter("Grep", { pattern: "x" }, "a.ts:1:x")).toBeUndefined();
});

// The same payload without `background` may go, as a case below shows, so the argument alone
// decides here.
it("keeps the id of a background command", () => {
  const call = { toolName: "Bash", resultPayload: { raw: { outputFile: SPILLED } } };
  expect(isEvictableToolResult({ ...call, args: { background: true } })).toBe(false);
});

it.each([
  ["mcp__files__read", {}, true],
  ["Edit", { outputFile: SPILLED }, false],
  ["Bash", {}, false],
  ["Bash", { raw: { outputFile: SPILLED } }, true],
  ["Bash", { raw: { outputFile: "/p/log.txt" } }, false],
  ["SpawnAgent", { task_id: "t", outputFile: "/p/log.txt" }, true],
  ["SpawnAgent", { outputFile: "/p/log.txt" }, false],
])("%s with %j may go: %s", (toolName, resultPayload, evictable) => {
  expect(isEvictableToolResult({ toolName, args: {}, resultPayload })).toBe(evictable);
});
