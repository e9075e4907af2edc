// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ResponseContentItem } from "../../../contract";
import { appendLiveOutput } from "../stream/codeEdits/liveOutput";
import { openTurn } from "../testing/openTurn";
import { applyToolOutputToMessage } from "./applyToolOutputToMessage";
import { classifySegmentFolding } from "./segmentFolding";

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const text: ResponseContentItem = { type: "raw_text", content: "a" };
const thought = { type: "reasoning_block", content: {} } as ResponseContentItem;
const tool = (toolName: string) => ({ type: "tool_event", content: { toolName } }) as ResponseContentItem;

it("folds everything before the final answer, except what the user should see", () => {
  // Without the option only `Read` is folded. The `Edit` tool stays in sight despite its prefix,
  // because names are normalized before the lookup.
  const segments = [text, tool("Read"), text, tool("mcp__x__Edit"), text, thought];
  expect(classifySegmentFolding(segments)).toEqual([
    "output",
    "foldable",
    "output",
    "output",
    "output",
    "reasoning",
  ]);
  // The thought at the end is skipped, so the answer is sought before index 3. The last step is at
  // index 1, so the answer starts at 2 and the text at 0 is folded.
  expect(classifySegmentFolding([text, tool("Read"), text, thought], { foldInterimOutput: true })).toEqual([
    "foldable",
    "foldable",
    "output",
    "reasoning",
  ]);
  // The id's `auto-commit-` prefix makes this a note, so the text before it still counts as the
  // final answer.
  const commit = { type: "tool_event", content: { toolName: "Commit", toolCallId: "auto-commit-1" } };
  expect(
    classifySegmentFolding([tool("Read"), text, commit as ResponseContentItem], { foldInterimOutput: true }),
  ).toEqual(["foldable", "output", "output"]);
  // No text follows the last step, so there is no final answer and the text is folded as well.
  expect(classifySegmentFolding([text, tool("Read")], { foldInterimOutput: true })).toEqual([
    "foldable",
    "foldable",
  ]);
});

it("keeps the end of a long output behind one mark", () => {
  const long = appendLiveOutput("", "x".repeat(100_000));
  // The last 65,536 characters stay, and the mark takes 51 more.
  expect(long).toHaveLength(65_536 + 51);
  expect(appendLiveOutput(long, "\nmore").match(/truncated/g)).toHaveLength(1);
  expect(appendLiveOutput(long, "\nmore")).toMatch(/^….*\nmore$/);
  // Lines are limited too: this text is far below the character limit, yet it shrinks to 51 parts.
  expect(appendLiveOutput("", "line\n".repeat(100)).split("\n")).toHaveLength(51);
});

it("puts a late answer into the last reply, once", async () => {
  const turn = await openTurn();
  // The first call ends the reply. The second finds the stop reason and returns true without
  // ending it again.
  const apply = () => applyToolOutputToMessage(turn.chatId, "a", "Bash", {}, "out", false);
  expect([await apply(), await apply()]).toEqual([true, true]);
  expect(turn.segments()).toMatchObject([
    { content: { toolCallId: "a", eventType: "result", payload: { raw: "out" } } },
  ]);
  expect(await applyToolOutputToMessage("none", "a", "Bash", {}, "out", false)).toBe(false);
});
