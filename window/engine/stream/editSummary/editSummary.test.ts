// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { i18n } from "../../../i18n";
import { plainDescription } from "./describeEdit";
import { diffExcerpt, extractOldNewSnippets, mergeLineRanges, truncateMiddleLines } from "./excerpts";

const lines = (count: number, from = 1) =>
  Array.from({ length: count }, (_, index) => `line ${index + from}`);

it("joins what lies close together", () => {
  const ranges = [
    { start: 20, end: 21 },
    { start: 3, end: 4 },
  ];
  expect(mergeLineRanges(ranges, 8)).toEqual([{ start: 1, end: 29 }]);
  expect(mergeLineRanges([ranges[1], { start: 30, end: 31 }], 8)).toEqual([
    { start: 1, end: 12 },
    { start: 22, end: 39 },
  ]);
});

it("shows the changed places with their surroundings, and says how much is left out", () => {
  const before = lines(60);
  const after = before.with(2, "changed").with(30, "changed too");
  const { newSnippet } = extractOldNewSnippets(before.join("\n"), after.join("\n"), 100);
  expect(newSnippet.split("\n").slice(0, 3)).toEqual(["line 1", "line 2", "changed"]);
  expect(newSnippet).toContain("line 11\n... (11 lines omitted) ...\nline 23");
  expect(diffExcerpt(before, [{ start: 1, end: 60 }], 2)).toBe("line 1\nline 2");
});

it("keeps both ends of a long text", () => {
  const text = lines(250).join("\n");
  // Half of the limit, 50 lines, stays at each end. The blank lines come from the marker's own
  // line breaks plus those of the join.
  expect(truncateMiddleLines(text, 100)).toContain("line 50\n\n... (150 lines omitted) ...\n\nline 201");
  expect(truncateMiddleLines(text, 250)).toBe(text);
});

// The path has backslashes to check that the name is cut out of Windows paths too. The language
// stays German for any test added after this one.
it("names the file in the window's language when no model can say more", async () => {
  i18n.addResource("de", "chat", "fileEdit.plain.overwrite", "{{name}} überschreiben");
  await i18n.changeLanguage("de");
  const edit = { toolName: "Write", oldContent: "", newContent: "", projectPath: "", sessionId: "" };
  const filepath = "C:\\docs\\Brief.md";
  expect(plainDescription({ ...edit, action: "overwrite", filepath }).what).toBe("Brief.md überschreiben");
});
