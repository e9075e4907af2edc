/*
 * Follows the sums of `ProjectTokens` on a small real folder through a first count, a changed
 * file, a new ignore rule and a deleted folder. Each step starts from the sums that the one before
 * it left.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { ProjectTokens } from "./projectTokens";

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "vantre-tokens-"));
  mkdirSync(join(root, "src/in"), { recursive: true });
  writeFileSync(join(root, "src/a"), "12345");
  writeFileSync(join(root, "src/in/b"), "123");
});
afterEach(() => rmSync(root, { recursive: true, maxRetries: 10 }));

it("keeps the sums of folders right when files change, go or become ignored, and counts none twice", async () => {
  const counted: string[] = [];
  const reports: Record<string, number>[] = [];
  const tokens = new ProjectTokens(
    root,
    (path) => {
      // Here each byte counts as one token, so `src/a` has 5 and `src/in/b` has 3.
      counted.push(path.slice(root.length));
      return readFileSync(path).length;
    },
    (counts) => reports.push(Object.fromEntries(counts)),
  );
  const sums = () => {
    const counts = new Map(tokens.below(root));
    return [root, join(root, "src"), join(root, "src/in")].map((folder) => counts.get(folder));
  };
  await tokens.countAll();
  await tokens.countAll();
  expect(counted).toEqual(["/src/a", "/src/in/b"]);
  expect(sums()).toEqual([8, 8, 3]);

  writeFileSync(join(root, "src/a"), "1");
  // The difference, 1 - 5 = -4, is added to the folders above the file, so 8 becomes 4.
  tokens.update([{ type: "change", path: join(root, "src/a") }]);
  expect(reports.at(-1)).toEqual({ [join(root, "src/a")]: 1, [join(root, "src")]: 4, [root]: 4 });

  writeFileSync(join(root, ".gitignore"), "a\n");
  // `src/a` takes its 1 away and `.gitignore` itself adds 2, so the root has 4 - 1 + 2 = 5.
  await tokens.countAll();
  expect(sums()).toEqual([5, 3, 3]);
  rmSync(join(root, "src/in"), { recursive: true });
  // A folder isn't among the counted files, so `update` looks for those below its path.
  tokens.update([{ type: "delete", path: join(root, "src/in") }]);
  expect(sums()).toEqual([2, 0, 0]);
});
