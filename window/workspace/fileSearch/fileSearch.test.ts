/*
 * Checks the steps that turn raw hits into visible results, without a host or a rendered panel.
 * Hits are grouped and ranked by file, the groups become rows, and a row's text is cut around its
 * match. The tree lookup is tested by itself, on a small tree made by hand.
 */
import { expect, test } from "vitest";
import type { FileTreeNode, SearchHit } from "../../../contract";
import { groupHits } from "./groupHits";
import { createTreeLookup } from "./knownFiles";
import { listResultRows } from "./resultRows";
import { searchPattern, splitByPattern } from "./searchPattern";
import { snippetOf } from "./snippet";

const PLAIN = { isRegex: false, isCaseSensitive: false };
const hit = (file: string, line: number, content: string): SearchHit => ({ file, line, content });

test("results stand by file name, with each occurrence by itself", () => {
  const groups = groupHits(
    "/p",
    [
      hit("/p/z/Beta.ts", 3, "x.y x.y x.y"),
      hit("/p/alpha.ts", 0, "alpha.ts"),
      hit("/p/alpha.ts", 9, "X.Y"),
      hit("/p/alpha.ts", 2, "xzy x.y"),
    ],
    "x.y",
    PLAIN,
  );
  expect(groups.map(({ filePath, isNameMatch, count }) => [filePath, isNameMatch, count])).toEqual([
    ["/p/alpha.ts", true, 3],
    ["/p/z/Beta.ts", false, 3],
  ]);
  expect(groups[0].lines.map(({ line, startPos }) => [line, startPos])).toEqual([
    [2, 4],
    [9, 0],
  ]);
  const kinds = (unfolded: string[]) => listResultRows(groups, new Set(unfolded)).map(({ kind }) => kind);
  // Two lines are shown per file, so only Beta.ts with its three matches gets a "more" row.
  expect(kinds([])).toEqual(["file", "line", "line", "file", "line", "line", "more"]);
  expect(kinds(["/p/z/Beta.ts"]).slice(-2)).toEqual(["more", "line"]);
});

test.each([
  ["command", ["command", "a/Command.js", "a/command.a.js", "arg.test.js", "my-command.js"]],
  ["package.json", ["package.json", "apps/package.json", "a.js"]],
  ["tests/numeral.js", ["tests/numeral.js", "old/tests/numeral.js", "Gruntfile.js", "src/numeral.js"]],
  ["core/util", ["src/core/util.ts", "src/core/util.test.ts", "src/ar.ts", "src/hardcore/util.ts"]],
  ["core\\util", ["src/core/util.ts", "src/ar.ts"]],
])("files that are called %s stand before those that only hold it", (term, files) => {
  // The hits go in reversed, so the expected order must come from the ranking. For "core/util",
  // "src/core/util.ts" is compared as "core/util" and ranks 1, "src/core/util.test.ts" ranks 2,
  // and the others rank 3, with "ar.ts" before "util.ts".
  const hits = files.map((file) => hit(`/p/${file}`, 1, term)).reverse();
  const found = groupHits("/p", hits, term, PLAIN).map(({ filePath }) => filePath);
  expect(found).toEqual(files.map((file) => `/p/${file}`));
});

test("a pattern that isn't one finds nothing, and the shown results do without it", () => {
  const regex = { ...PLAIN, isRegex: true };
  expect(groupHits("/", [hit("/a", 1, "(")], "(", regex)).toEqual([]);
  expect(splitByPattern("a(b", searchPattern("(", regex))).toMatchObject([{ text: "a(b", isMatch: false }]);
  expect(splitByPattern("abcabc", searchPattern("x*b", regex)).map(({ text }) => text)).toEqual([
    "a",
    "b",
    "ca",
    "b",
    "c",
  ]);
});

test("what was found stands near the beginning of its row", () => {
  const content = `${"0123456789".repeat(5)}found it`;
  const startPos = content.indexOf("found");
  // The 50 characters before the match exceed the limit of 10, so "..." and the last 7 are kept.
  expect(snippetOf({ line: 1, content, startPos, length: 5 })).toEqual(["...3456789", "found", " it"]);
  expect(snippetOf({ line: 1, content: "\t  a found", startPos: 5, length: 5 })).toEqual(["a ", "found", ""]);
  expect(snippetOf({ line: 1, content, startPos: -1, length: 5 })).toEqual([content, "", ""]);
});

test("only files of the tree are found", () => {
  const file = (path: string, children: FileTreeNode[] = []): FileTreeNode => ({
    path,
    name: path.slice(path.lastIndexOf("/") + 1),
    is_directory: children.length > 0,
    children,
  });
  const lookUp = createTreeLookup([file("/p/src", [file("/p/src/a")])], "/p");
  expect(lookUp("/p/src/a")?.path).toBe("/p/src/a");
  // The last path fails because the file "a" has no children to go on with.
  expect([lookUp("/p/src/b"), lookUp("/p/node_modules/a"), lookUp("/p/src/a/b")]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});
