/*
 * Applies short lists of changes, in order, to an empty tree under /p and compares the flattened
 * paths of the result. A last test checks which selected paths survive a deletion. The changes are
 * written as short texts, so that each case fits on a line.
 */
import { expect, test } from "vitest";
import type { FileTreeNode } from "../../../contract";
import { FileTreeOperations } from "../../files";
import { type PendingFileChange, withoutDeleted } from "./fileChanges";

const change = (text: string): PendingFileChange => {
  // Only the first two parts are kept, so a path here can't contain a space: "delete /p/a" gives
  // the type "delete" and the path "/p/a".
  const [type, path] = text.split(" ");
  return { type: type as PendingFileChange["type"], path, root: "/p" };
};
/**
 * A folder comes before its contents, and the comparison is sensitive to this order.
 */
const pathsOf = (tree: FileTreeNode[]): string[] =>
  tree.flatMap(({ path, children }) => [path, ...pathsOf(children)]);

test.each([
  ["a file that came and went", ["addFile /p/a", "delete /p/a"], []],
  ["a file that was written twice", ["addFile /p/a", "addFile /p/a"], ["/p/a"]],
  ["a file that came back", ["delete /p/old", "addFile /p/old"], ["/p/old"]],
  ["a new folder with a file", ["addDir /p/src", "addFile /p/src/a"], ["/p/src", "/p/src/a"]],
  ["a file in a folder that isn't told", ["addFile /p/src/a"], ["/p/src", "/p/src/a"]],
  ["a folder that came back empty", ["addFile /p/old/a", "delete /p/old", "addDir /p/old"], ["/p/old"]],
  ["a deletion in an unknown folder", ["delete /p/src/a"], []],
  [
    "a file that came and went in a new folder",
    ["delete /p/a", "addDir /p/a", "addFile /p/a/b", "delete /p/a/b"],
    ["/p/a"],
  ],
])("the tree after %s", (_case, changes, paths) => {
  const tree = FileTreeOperations.changeTree([], "/p", changes.map(change));
  expect(pathsOf(tree)).toEqual(paths);
});

test("a deleted folder takes what was selected in it along", () => {
  // /p/src-old begins with the same text as /p/src but isn't inside it, so it has to stay.
  const selected = new Set(["/p/src/a", "/p/src", "/p/src-old"]);
  expect(withoutDeleted(selected, [change("delete /p/src")])).toEqual(["/p/src-old"]);
});
