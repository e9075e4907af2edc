/*
 * Checks how a mention being typed is recognised, and how files are found, ranked and expanded for
 * it, using a small tree built in memory.
 */
import { expect, it } from "vitest";
import type { FileTreeNode } from "../../../contract";
import { findFileMentions, toMentionedFile } from "./fileMentions";
import { getMentionQuery } from "./mentionQuery";

// An "@" directly after a finished token's "}" starts a new mention, but one inside a word
// doesn't. A space may belong to a file name, so it ends the query only when it comes first.
it.each([
  ["@", ""],
  ["see @src/ap", "src/ap"],
  ["@{file:a}@b", "b"],
  ["@[x](s::u)", null],
  ["me@example", null],
  ["@a b", "a b"],
  ["@{file:a} b", null],
  ["at @ noon", null],
  ["@a\n", null],
  ["no mention", null],
])("finds what is typed for a mention at the end of %j", (text, query) =>
  expect(getMentionQuery(text)).toBe(query),
);

/**
 * Leaving out `children` makes a file; an empty array would make an empty folder.
 */
const node = (path: string, children?: FileTreeNode[], isIgnored = false): FileTreeNode =>
  ({
    name: path.split("/").at(-1),
    path,
    is_directory: children !== undefined,
    children: children ?? [],
    isIgnored,
  }) as FileTreeNode;

const tree = [
  node("/p/src", [
    node("/p/src/application.ts"),
    node("/p/src/map.ts"),
    node("/p/src/deep", [node("/p/src/deep/app")]),
  ]),
  node("/p/appendix", [node("/p/appendix/one.md")]),
  node("/p/dist", [node("/p/dist/app.js")], true),
];

it("offers the closest names first, and nothing that the project ignores", async () => {
  const names = async (query: string) =>
    (await findFileMentions(tree, "/p", query)).map(({ relativePath }) => relativePath);
  // The scores are 100 for the exact name, 80 + 30 / 8 = 83.75, 80 + 30 / 14 ≈ 82.1, and 60 + 30 /
  // 15 = 62 for the match by location.
  expect(await names("APP")).toEqual(["src/deep/app", "appendix", "src/application.ts", "appendix/one.md"]);
  // Seven of the nine entries, since the ignored folder also hides its file.
  expect(await names("")).toHaveLength(7);
});

it.each(["NFC", "NFD"])("finds a name with accents that is stored as %s", async (form) => {
  const file = node(`/p/${"Übersicht.md".normalize(form)}`);
  for (const typed of ["NFC", "NFD"])
    expect(await findFileMentions([file], "/p", "über".normalize(typed))).toHaveLength(1);
});

it("keeps the files of a mentioned folder", async () => {
  const [folder] = await findFileMentions(tree, "/p", "src");
  expect(toMentionedFile(folder, tree)).toMatchObject({
    kind: "folder",
    expandedPaths: ["/p/src/application.ts", "/p/src/map.ts", "/p/src/deep/app"],
  });
});
