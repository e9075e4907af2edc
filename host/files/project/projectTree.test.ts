/*
 * Runs a `ProjectTree` on a real temporary folder, and compares its events and its text with what
 * was done on the disk. `open` starts the tree and collects its events as short strings in
 * `events`. `toldOf` does one step and returns the events that follow, and `shown` turns the
 * tree's text back into lines. Files made before `open` belong to the first reading.
 */
import { mkdirSync, mkdtempSync, renameSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import type { FileTreeNode } from "../../../contract";
import { readTreeText } from "../../../contract/treeText";
import { ProjectTree } from "./projectTree";

let root: string;
let tree: ProjectTree;
let events: string[];

const at = (name: string) => join(root, name);
const write = (name: string, text = "") => {
  mkdirSync(join(at(name), ".."), { recursive: true });
  writeFileSync(at(name), text);
};

function open(): void {
  events = [];
  tree = new ProjectTree(root, {
    onChanges: (changes) => {
      for (const { type, path } of changes) events.push(`${type} ${path.slice(root.length + 1)}`);
    },
    onTreeChange: () => events.push("tree"),
    onWatchLimit: () => events.push("limit"),
  });
}

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "vantre-tree-"));
});
afterEach(() => {
  // Closed first, since an open tree would take the removal for a deleted project and begin to
  // wait for its return.
  tree.close();
  rmSync(root, { recursive: true, force: true });
});

/** Returns one line for each entry, with ignored ones in brackets. */
const show = (nodes: FileTreeNode[]): string[] =>
  nodes.flatMap(({ path, is_directory, isIgnored, children }) => {
    const name = path.slice(root.length + 1) + (is_directory ? "/" : "");
    return [isIgnored ? `[${name}]` : name, ...show(children)];
  });
const shown = (path = root) => show(readTreeText(tree.toText(path)));

/** Returns the events that follow `step`. */
async function toldOf(step: () => void): Promise<string[]> {
  events.length = 0;
  step();
  await vi.waitFor(() => expect(events).not.toEqual([]), 10_000);
  // Longer than the 120 ms for which the tree may hold back reports, so that a second batch or an
  // unwanted event shows up in the result too.
  await new Promise((resolve) => setTimeout(resolve, 150));
  return events;
}

it("lists everything but what is ignored, which it lists when asked", () => {
  write(".gitignore", "dist\n*.log\n");
  write("src/a b/ü.ts");
  write("src/x.log");
  write("dist/app.js");
  write("dist/deep/b.js");
  write("odd\nname\\");
  write(".git/config");
  // A link to a folder is listed as a folder but not entered. The two links after it lead to no
  // folder, so they count as files.
  symlinkSync("..", at("src/up"));
  symlinkSync("nowhere", at("src/broken"));
  symlinkSync("circle", at("src/circle"));
  open();
  expect(shown()).toEqual([
    ".gitignore",
    "[dist/]",
    "odd\nname\\",
    "src/",
    "src/a b/",
    "src/a b/ü.ts",
    "src/broken",
    "src/circle",
    "src/up/",
    "[src/x.log]",
  ]);
  // `dist` is ignored and so not held in the tree. Only its direct entries are read, which is why
  // `b.js` isn't listed.
  expect(shown(at("dist"))).toEqual(["[dist/app.js]", "[dist/deep/]"]);
  expect(shown(at("missing"))).toEqual([]);
});

it("tells of every entry that comes, however fast its folders were made", async () => {
  open();
  expect(await toldOf(() => write("a/b/c/d.txt"))).toEqual([
    "addDir a",
    "addDir a/b",
    "addDir a/b/c",
    "addFile a/b/c/d.txt",
  ]);
  expect(await toldOf(() => write("a/b/c/later.txt"))).toEqual(["addFile a/b/c/later.txt"]);
  expect(await toldOf(() => write("a/b/c/d.txt", "more"))).toEqual(["change a/b/c/d.txt"]);
});

it("tells a rename as an end and a beginning, and a replaced file as a change", async () => {
  write("src/a.txt");
  write("src/in/b.txt");
  open();
  expect(await toldOf(() => renameSync(at("src"), at("lib")))).toEqual([
    "delete src",
    "addDir lib",
    "addFile lib/a.txt",
    "addDir lib/in",
    "addFile lib/in/b.txt",
  ]);
  // When the folder is compared, the temporary name is gone again and was never in the tree, so
  // only `a.txt` is told.
  const save = () => {
    write("lib/a.txt.tmp", "new");
    renameSync(at("lib/a.txt.tmp"), at("lib/a.txt"));
  };
  expect(await toldOf(save)).toEqual(["change lib/a.txt"]);
  // Name and kind stay the same here. Only the inode and the time of creation show that `lib` is
  // another folder.
  const replaceFolder = () => {
    rmSync(at("lib"), { recursive: true });
    write("lib/c.txt");
  };
  expect(await toldOf(replaceFolder)).toEqual(["delete lib", "addDir lib", "addFile lib/c.txt"]);
  expect(await toldOf(() => write("lib/c.txt", "x"))).toEqual(["change lib/c.txt"]);
});

it("gives the whole tree when ignored entries come, rules change or very much comes at once", async () => {
  open();
  expect(await toldOf(() => write("node_modules/x/y.js"))).toEqual(["tree"]);
  expect(await toldOf(() => write(".gitignore", "*.txt"))).toContain("tree");
  expect(await toldOf(() => write("a.txt"))).toEqual(["tree"]);
  // As with a change of branch, a file changes together with the rules.
  const change = () => {
    write("a.txt", "changed");
    write(".gitignore", "*.log");
  };
  expect(await toldOf(change)).toEqual(expect.arrayContaining(["tree", "change a.txt"]));
  expect(await toldOf(() => rmSync(at("a.txt")))).toEqual(["delete a.txt"]);
  // 400 files and their folder make 401 additions, more than the 300 that are told singly.
  const many = () => {
    for (let count = 0; count < 400; count++) write(`many/${count}`);
  };
  expect(new Set(await toldOf(many))).toEqual(new Set(["tree"]));
  // The 400 files, `many`, `.gitignore` and the ignored `node_modules`, whose content isn't
  // listed.
  expect(shown()).toHaveLength(403);
});

it("tells that the project itself has gone", async () => {
  write("a.txt");
  open();
  expect(await toldOf(() => renameSync(root, `${root}-moved`))).toEqual(["delete "]);
  renameSync(`${root}-moved`, root);
  // `events` still holds the deletion, since only `toldOf` and `open` empty it. The tree looks for
  // the folder every 2 seconds, so its return shows late.
  await vi.waitFor(() => expect(events).toEqual(["delete ", "tree"]), 10_000);
  expect(shown()).toEqual(["a.txt"]);
});

it("tells of changes after everything was read anew, also where one watch covers it all", async () => {
  const { platform } = process;
  onTestFinished(() => void Object.defineProperty(process, "platform", { value: platform }));
  // Set before `open`, because the platform is read whenever a folder is added to the watch.
  // `reread` then has to end the single watch of `root` and start it again.
  if (platform === "linux") Object.defineProperty(process, "platform", { value: "darwin" });
  write("src/a.ts");
  open();
  tree.reread();
  expect(await toldOf(() => write("src/b.ts"))).toEqual([expect.stringMatching(/^addFile src.b\.ts$/)]);
});
