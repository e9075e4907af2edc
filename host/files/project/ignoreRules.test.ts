/*
 * Checks verdicts of `isIgnored` against real rule files, in a temporary folder that is made anew
 * for each test. A test writes its files first and then builds the `IgnoreRules`, since the files
 * are looked up while the rules are built.
 */
import { execFileSync, spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { isIgnored, rulesBelow, rulesOfProject } from "./ignoreRules";

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "vantre-ignore-"));
});
afterEach(() => rmSync(root, { recursive: true, maxRetries: 10 }));

function rules(folder: string, text: string): void {
  const path = join(root, folder, ".gitignore");
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
}

it("follows names, paths, exceptions and folders, the deepest file first", () => {
  // Makes `root` the repository, so that the search for one doesn't go on into the folders above
  // it.
  mkdirSync(join(root, ".git"));
  rules("", "# logs\n*.log\n!keep.log\nbuild/\n/tmp\ndocs/*.pdf\n**/gen/out\r\n");
  rules("app", "!important.log\n/local\n");
  const top = rulesOfProject(root);
  const app = rulesBelow(top, join(root, "app"), true);
  // With `false`, no rule file is looked for, so `app/gen` needn't exist. The levels above decide:
  // "out" is judged as "gen/out/" by the rules of `app`, then as "app/gen/out/" by those of
  // `root`.
  const deep = rulesBelow(app, join(root, "app/gen"), false);
  const docs = rulesBelow(top, join(root, "docs"), false);
  const verdicts = [
    [top, "a.log", false, true],
    [top, "keep.log", false, false],
    [top, "Build", true, process.platform !== "linux"],
    [top, "build", true, true],
    [top, "build", false, false],
    [top, "tmp", false, true],
    [top, "node_modules", true, true],
    [app, "tmp", false, false],
    [app, "a.log", false, true],
    [app, "important.log", false, false],
    [app, "local", false, true],
    [deep, "local", false, false],
    [deep, "out", true, true],
    [deep, "important.log", false, false],
    [docs, "a.pdf", false, true],
    [docs, "out", true, false],
  ] as const;
  for (const [where, name, isDirectory, ignored] of verdicts)
    expect([where.name, name, isIgnored(where, name, isDirectory)]).toEqual([where.name, name, ignored]);
});

it("follows the repository that a project lies in, and no rules from outside of one", () => {
  rules("", "*.tmp\n");
  rules("repo/pkg", "x\n");
  const isTmpIgnored = () => isIgnored(rulesOfProject(join(root, "repo/pkg")), "a.tmp", false);
  expect(isTmpIgnored()).toBe(false);
  // Now the search from `repo/pkg` ends at `root`, whose rules become the top level, with `repo`
  // and `repo/pkg` below it.
  mkdirSync(join(root, ".git"));
  expect(isTmpIgnored()).toBe(true);
  expect(isIgnored(rulesOfProject(join(root, "repo/pkg")), "x", false)).toBe(true);
});

it("follows the ignore file that the user's settings of git name", () => {
  // `homedir()` follows HOME on Linux and macOS, and USERPROFILE on Windows.
  for (const name of ["HOME", "USERPROFILE"]) vi.stubEnv(name, root);
  onTestFinished(() => void vi.unstubAllEnvs());
  writeFileSync(
    join(root, ".gitconfig"),
    "[core]\n\teditor = vi\n\texcludesFile = ~/mine\n[user]\n\tname = Ada\n",
  );
  writeFileSync(join(root, "mine"), "*.swp\n");
  expect(isIgnored(rulesOfProject(root), "a.swp", false)).toBe(true);
});

it.skipIf(process.platform === "win32")("reads no rules from a pipe or device, which might never end", () => {
  const pipe = join(root, ".gitignore");
  execFileSync("mkfifo", [pipe]);
  // The shell waits until the pipe is opened for reading. If rules were read from it, `*.txt`
  // would arrive and the verdict would be true, so the test would fail instead of hanging.
  const writer = spawn("sh", ["-c", 'echo "*.txt" > "$0"', pipe]);
  try {
    expect(isIgnored(rulesOfProject(root), "a.txt", false)).toBe(false);
  } finally {
    writer.kill();
  }
});
