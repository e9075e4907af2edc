// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { replyData, said, sized, summaryOf, thought, used } from "../testing/replies";
import { latestToolRunIds, listContextUnits } from "./contextUnits";
import { estimateTokensForTextCached } from "./hostEstimates";
import { estimateOpenAIImageTokens } from "./imageEstimates";
import { resolveIntraTurnCutIndex, selectIntraTurnContentSplit } from "./intraTurnCut";
import { selectTailFloorToolCallIds, tailFloorBudget } from "./tailFloor";
import { estimateTokensForProvider } from "./textEstimates";
import { collectToolCallsOfMessage } from "./toolCalls";
import { stripAppendedContextSections } from "./userText";

/**
 * A number stands for a text of that size, and a pair for a tool call with its id and size.
 */
type Units = Parameters<typeof sized>[0][];
const reply = (...units: Units) => replyData(units.map(sized));

// In the first case the target is 80% of 2800, which is 2240. The cut at 4 covers 2100 and is
// nearest, but the cut at 5 is within the tolerance, follows a tool result and stands before a
// text of 400, so it wins.
it.each<[Units, cut: number, coveredSize: number, ids: string[]]>([
  [[600, 600, ["a", 500], 400, ["b", 300], 400], 5, 2400, ["a", "b"]],
  // The nearest cut covers too much.
  [[["a", 300], 200, ["b", 500], 50], 1, 300, ["a"]],
  [[600, 600], 0, 0, []],
])("cuts %j at %i", (units, cut, coveredSize, ids) => {
  expect(selectIntraTurnContentSplit(reply(...units))).toMatchObject({
    cutSegmentIndex: cut,
    coveredSize,
    coveredToolCallIds: ids,
  });
});

// Four calls of 500 make the cuts easy to follow. An earlier cut at 3 leaves only the last call,
// so the next cut goes to the end, unless that call is protected.
it("never cuts behind a protected call, and goes on from an earlier cut", () => {
  const data = reply(["a", 500], ["b", 500], ["c", 500], ["d", 500]);
  const cut = (prior?: number, ...kept: string[]) =>
    selectIntraTurnContentSplit(data, 0.95, prior, new Set(kept)).cutSegmentIndex;
  expect([cut(), cut(0, "b"), cut(2), cut(3), cut(3, "d"), cut(0, "a")]).toEqual([3, 1, 3, 4, 3, 0]);
});

// The last covered call is the unit at 3, so the cut can't be before 4. A stored 6 holds because
// only texts lie between. A stored 7 would take in the call "c", and 99 is past the end, so both
// fall back to 4. With a count of three texts, one more text after the call is enough, which gives
// 5.
it.each([
  [{ cutSegmentIndex: 6 }, 6],
  [{ cutSegmentIndex: 6, cutTextSegmentCount: 3 }, 5],
  [{ cutSegmentIndex: 7 }, 4],
  [{ cutSegmentIndex: 99 }, 4],
])("finds the stored cut %j again at %i", (stored, cut) => {
  const data = reply(50, ["a", 50], 50, ["b", 50], 50, 50, ["c", 50]);
  expect(resolveIntraTurnCutIndex(data, summaryOf({ coveredToolCallIds: ["a", "b"], ...stored }))).toBe(cut);
});

const group = (...ids: string[]) => ({
  type: "tool_group" as const,
  content: {
    toolCount: ids.length,
    tools: ids.map((id) => ({ type: "tool" as const, data: used(id).content as never })),
  },
});
/**
 * The same calls in the provider's own format, as a message keeps them beside its visible
 * segments.
 */
const stored = (...ids: string[]) => ({
  rawContentBlocks: ids.map((id) => ({ type: "tool_use" as const, id, name: "Read", input: { path: id } })),
  toolResults: ids.map((tool_use_id) => ({ type: "tool_result" as const, tool_use_id, content: "x" })),
});

it("counts a call that is recorded twice by where it stands first", () => {
  const ids = (data: Parameters<typeof listContextUnits>[0]) =>
    listContextUnits(data).map(({ toolCallIds }) => toolCallIds.join());
  // Only groups mark their ids as seen. A single event therefore doesn't stop the stored result
  // from adding a second unit.
  expect(ids(replyData([used("a")], stored("a")))).toEqual(["a", "a"]);
  // The second group has nothing new and yields no unit, and a filled group also keeps the stored
  // results out.
  expect(ids(replyData([group("a", "b"), group("b")], stored("a")))).toEqual(["a,b"]);
  expect(ids(replyData([], stored("a", "b")))).toEqual(["a", "b"]);
  expect(ids(replyData([used("r", "context_recovery"), said("")]))).toEqual([]);
  expect(collectToolCallsOfMessage(replyData([used("a", ""), used("a")], stored("a", "b")))).toMatchObject([
    { toolCallId: "a", toolName: "Read" },
    { toolCallId: "b", toolName: "Read", args: { path: "b" }, resultPayload: "x" },
  ]);
});

it("counts a result under whichever name the host gives it", () => {
  const sizes = [{ raw: "x".repeat(700) }, { result: "x".repeat(700) }].map(
    (payload) => listContextUnits(replyData([used("a", "Bash", payload)]))[0].size,
  );
  // Without this bound, the test would also pass if both payloads were counted as having no
  // result.
  expect(sizes[0]).toBeGreaterThan(200);
  expect(sizes[0]).toBe(sizes[1]);
});

it("keeps the newest results as far as they fit", () => {
  const data = replyData([
    ...[1, 2, 3, 4, 5].map((n) => sized([`old${n}`, 100])),
    said("So."),
    sized(["a", 100]),
    thought("hm"),
    sized(["b", 100]),
  ]);
  const kept = (budgetTokens: number) => [...selectTailFloorToolCallIds(data, { budgetTokens })];
  // The thought between "a" and "b" doesn't end the run, but the text "So." does.
  expect(latestToolRunIds(data)).toEqual(["a", "b"]);
  // A budget of 250 has room for two results of 100, and one of 50 doesn't even fit the newest.
  // Without a budget nothing is kept.
  expect([kept(1000), kept(250), kept(50), [...selectTailFloorToolCallIds(data)]]).toEqual([
    ["b", "a", "old5", "old4"],
    ["b", "a"],
    [],
    [],
  ]);
  expect([tailFloorBudget(100_000), tailFloorBudget(0)]).toEqual([{ budgetTokens: 25_000 }, undefined]);
});

it("asks the host once for a text, and guesses while it can't answer", async () => {
  const estimateTokensForText = vi.fn(async (text: string) => text.length);
  vi.stubGlobal("hostAPI", { estimateTokensForText });
  // Both long texts share their first 1000 characters and their length, which is all that the
  // cache key looks at. The second one is therefore answered from the cache.
  const head = "x".repeat(1000);
  expect(await estimateTokensForTextCached(`${head}ab`)).toBe(1002);
  expect(await estimateTokensForTextCached(`${head}cd`)).toBe(1002);
  expect(estimateTokensForText).toHaveBeenCalledTimes(1);
  estimateTokensForText.mockRejectedValueOnce(new Error("gone"));
  // The guess isn't cached, so the next call asks the host again and gets 7.
  expect(await estimateTokensForTextCached("x".repeat(7))).toBe(2);
  expect(await estimateTokensForTextCached("x".repeat(7))).toBe(7);
});

it("estimates by each provider's ways", () => {
  expect(estimateTokensForProvider("x".repeat(400), "OpenAI")).toBe(100);
  expect(estimateTokensForProvider("x".repeat(430), "Mistral", 2)).toBe(200);
  expect(estimateTokensForProvider("x".repeat(35))).toBe(10);
  // The first model has no entry of its own and pays 85 + 4 × 170. The second pays for 1024
  // patches at 1.62 each. The last image is too large and is scaled down to 45 × 33 patches.
  expect([
    estimateOpenAIImageTokens(1024, 1024, "gpt-5.4"),
    estimateOpenAIImageTokens(1024, 1024, "gpt-4.1-mini"),
    estimateOpenAIImageTokens(4000, 3000, "gpt-4.1-mini"),
  ]).toEqual([765, 1659, 2406]);
});

it("shows only what the user typed", () => {
  expect(stripAppendedContextSections("Why?\n\n---\n[Terminal Output]\n$ ls")).toBe("Why?");
  // A heading without the separator before it is the user's own text and stays, with its trailing
  // space.
  expect(stripAppendedContextSections("[Terminal Output] ")).toBe("[Terminal Output] ");
});
