// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { chatOf, compactNode, replyData, summaryOf } from "../../testing/replies";
import { mergeWorkingRules } from "./mergeWorkingRules";
import { latestWorkingRules, parseWorkingRules, replaceWorkingRules } from "./workingRules";

const rules = (...texts: string[]) => `## WORKING RULES\n${texts.join("\n")}`;

it("reads numbered rules, and else the constraints of old summaries", () => {
  // "Done." ends the list, so R4 isn't read. The first R1 wins over the second, and the gap at 2
  // stays.
  const numbered = `## WORKING RULES\nR1: Use tabs.\n\nR3: Test first.\nR1: Again.\nDone.\nR4: Too late.`;
  expect(parseWorkingRules(numbered)).toEqual({
    rules: [
      { id: 1, text: "Use tabs." },
      { id: 3, text: "Test first." },
    ],
    legacySeed: false,
  });
  // The indented line joins its item, and the third item equals the first once emphasis, case and
  // spaces are ignored. Numbers come from the position among the items left, not from the "2)"
  // marker.
  const old =
    "## User Constraints\n- No new\n  packages\n- None\n* no  **new** packages\n2) Node 20\n\n## NEXT\n- Go on";
  expect(parseWorkingRules(old)).toEqual({
    rules: [
      { id: 1, text: "No new packages" },
      { id: 2, text: "Node 20" },
    ],
    legacySeed: true,
  });
});

it("keeps the words of known rules, and never uses a number again", () => {
  // R3 is retracted, but the R1 in the reason after it isn't. "use TABS" is left out because it
  // equals the kept R2.
  const { text, stats } = mergeWorkingRules(
    [
      "## CURRENT STATE\nFine.",
      rules(
        "- R2: Use some tabs.",
        "- RETRACTED R3: R1 says it better",
        "- RETRACTED: R9",
        "- **NEW:** Ask *first*.",
        "- use TABS",
        "- **R7**: Log in English.",
        "- R1-R3 are carried forward.",
        "- R1, R2: fine",
        "- None",
      ),
      "## USER CONSTRAINTS\n- The user said so.",
    ].join("\n\n"),
    rules("R1: Run the tests.", "R2: Use tabs", "R3: Run all tests."),
  );
  // Numbering goes on from 3, although R3 is gone. R7 is unknown, so its text becomes R4, ahead of
  // the items without a number.
  expect(text).toBe(
    `## CURRENT STATE\nFine.\n\n${rules("R1: Run the tests.", "R2: Use tabs", "R4: Log in English.", "R5: Ask *first*.")}`,
  );
  expect(stats).toMatchObject({
    carried: [1, 2],
    added: [4, 5],
    retracted: [3],
    unknownRetracted: [9],
    strayUserConstraints: 1,
  });
});

it("drops the oldest rules when the list grows too long, but never the last one", () => {
  const long = (letter: string) => letter.repeat(20_000);
  // Together the two rules exceed the limit of 24,000 characters, so R1 goes and the new R2 stays.
  const merged = mergeWorkingRules(rules(`- ${long("b")}`), rules(`R1: ${long("a")}`));
  expect(merged.stats).toMatchObject({ dropped: [1], total: 1 });
  expect(mergeWorkingRules(rules(`- ${"c".repeat(30_000)}`), "").stats.total).toBe(1);
});

it("goes on from the newest summary that has rules", () => {
  const [user, reply] = chatOf("Go", []);
  const node = compactNode("node", rules("R1: Old."), []);
  const intraTurnSummary = (createdAt: string) => summaryOf({ text: rules("R1: New."), createdAt });
  const latest = (createdAt: string) =>
    latestWorkingRules([
      user,
      node,
      { ...reply, messageData: replyData([], { intraTurnSummary: intraTurnSummary(createdAt) }) },
    ]).map(({ text }) => text);
  // An empty date counts as time 0, so the node wins. At equal times, the later message in the
  // list wins.
  expect([latest(""), latest(node.timestamp.toISOString()), latest("2026-01-01")]).toEqual([
    ["Old."],
    ["New."],
    ["New."],
  ]);
  // Constraints read from an old summary don't count here.
  expect(latestWorkingRules([compactNode("old", "## USER CONSTRAINTS\n- Seed", [])])).toEqual([]);
  // The whole section goes, including lines that aren't rules, and the new one is put at the end.
  expect(replaceWorkingRules(`A\n\n${rules("Chatter", "- x")}\n\n## B\nb`, [{ id: 4, text: "Kept." }])).toBe(
    `A\n\n## B\nb\n\n${rules("R4: Kept.")}`,
  );
});
