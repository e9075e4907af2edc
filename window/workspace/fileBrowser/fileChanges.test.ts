import { expect, test } from "vitest";
import type { FileTreeNode } from "../../../contract";
import { FileTreeOperations } from "../../files";
import { effectiveChanges, type PendingFileChange, withoutDeleted } from "./fileChanges";

const change = (text: string): PendingFileChange => {
  const [type, path] = text.split(" ");
  return { type: type as PendingFileChange["type"], path, root: "/p" };
};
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
  ["the system's own files", ["addFile /p/.DS_Store"], []],
])("the tree after %s", (_case, changes, paths) => {
  const tree = FileTreeOperations.changeTree([], "/p", effectiveChanges(changes.map(change)));
  expect(pathsOf(tree)).toEqual(paths);
});

test("a deleted folder goes once, and takes what was selected in it along", () => {
  const changes = effectiveChanges(["delete /p/src/a", "delete /p/src", "delete /p/src/b"].map(change));
  expect(changes.map(({ path }) => path)).toEqual(["/p/src"]);
  expect(withoutDeleted(new Set(["/p/src/a", "/p/src", "/p/src-old"]), changes)).toEqual(["/p/src-old"]);
});
