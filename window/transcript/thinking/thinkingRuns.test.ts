/*
 * Checks how the parts of a reply are grouped into foldable runs, live and finished, and how long
 * each run took. The items go through the real classifySegmentFolding first, so a change in its
 * rules can fail these tests too.
 */
import { expect, it } from "vitest";
import type { ResponseContentItem } from "../../../contract";
import { classifySegmentFolding } from "../../engine";
import { computeRunWorkedTimes, groupIntoThinkingRuns } from "./thinkingRuns";

const START = 1_000_000;
const thought = { type: "reasoning_block", content: { reasoningText: [] } } as unknown as ResponseContentItem;
const text = { type: "raw_text", content: "x" } as ResponseContentItem;
/**
 * The seconds are an offset from START, which the second test also uses as the message's time.
 */
const tool = (toolName: string, seconds = 0) =>
  ({
    type: "tool_event",
    content: { toolName, timestamp: new Date(START + seconds * 1000) },
  }) as ResponseContentItem;

/**
 * Writes groups compactly: "run 01, out 2" is a thinking group of items 0 and 1, then output item
 * 2. Indices are joined without a separator, so items must stay below ten.
 */
function shapeOf(items: ResponseContentItem[], isLive: boolean): string {
  const kinds = classifySegmentFolding(items, { foldInterimOutput: !isLive });
  return groupIntoThinkingRuns(kinds, { foldToolOnlyRuns: !isLive })
    .map(({ kind, indices }) => `${kind === "thinking" ? "run" : "out"} ${indices.join("")}`)
    .join(", ");
}

it.each([
  [[thought, text, tool("Read"), tool("Grep"), text], "run 0, out 1234", "run 0123, out 4"],
  [[tool("Read"), tool("Grep"), text], "out 012", "run 01, out 2"],
  [[thought, tool("Edit"), thought], "run 0, out 1, run 2", "run 0, out 1, run 2"],
  [[text, tool("Read")], "out 01", "run 01"],
  [[thought, text, thought], "run 0, out 1, run 2", "run 0, out 1, run 2"],
])("folds the work of a reply when it's finished", (items, live, sealed) => {
  expect([shapeOf(items, true), shapeOf(items, false)]).toEqual([live, sealed]);
});

// Run 0 ends at its tool's 5 s. The Edit between the runs moves the cursor to 8 s, so run 3 lasts
// from 8 to 12 s, which is 4000 ms.
it("tells how long each stretch of work took", () => {
  const items = [thought, tool("Read", 5), tool("Edit", 8), thought, tool("Grep", 12), text];
  const groups = groupIntoThinkingRuns(classifySegmentFolding(items), { foldToolOnlyRuns: true });
  const times = { messageTimestampMs: START, turnProcessingTimeMs: 20_000, turnSealed: true };
  const worked = computeRunWorkedTimes(items, groups, times);
  expect([...worked.perRunWorkedMs]).toEqual([
    [0, 5000],
    [3, 4000],
  ]);
  // A thought carries no timestamp, so there is nothing to measure by.
  expect(computeRunWorkedTimes([thought], [], times).hasAnchors).toBe(false);
});
