import { expect, it } from "vitest";
import type { FileTreeNode } from "../../../contract";
import { findFileMentions, toMentionedFile } from "./fileMentions";
import { completeMention, getMentionQuery } from "./mentionQuery";

it.each([
  ["@", "", "@{file:a} "],
  ["see @src/ap", "src/ap", "see @{file:a} "],
  ["@{file:a}@b", "b", "@{file:a}@{file:a} "],
  ["@[x](s::u)", null, null],
  ["me@example", null, null],
  ["@a b", null, null],
  ["@a\n", null, null],
  ["no mention", null, null],
])("finds what is typed for a mention at the end of %j", (text, query, completed) => {
  expect(getMentionQuery(text)).toBe(query);
  expect(completeMention(text, "@{file:a}")).toBe(completed);
});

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
  expect(await names("APP")).toEqual(["src/deep/app", "appendix", "src/application.ts", "appendix/one.md"]);
  expect(await names("")).toHaveLength(7);
});

it("keeps the files of a mentioned folder", async () => {
  const [folder] = await findFileMentions(tree, "/p", "src");
  expect(toMentionedFile(folder, tree)).toMatchObject({
    kind: "folder",
    expandedPaths: ["/p/src/application.ts", "/p/src/map.ts", "/p/src/deep/app"],
  });
});
