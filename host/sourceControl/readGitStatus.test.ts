/*
 * Runs `readGitStatus` against real folders in the temporary directory, one fresh folder per test,
 * once with a prepared repository and once with none.
 */
import { execFileSync } from "node:child_process";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { needsProgram } from "../../tests/support/programs";
import { readGitStatus } from "./readGitStatus";

needsProgram("git");

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "git-"));
});
afterEach(() => rm(folder, { recursive: true, maxRetries: 10 }));

it("counts changes and names the remote without its token", async () => {
  // Sets the identity per call, so commits work on a machine without git settings. A failing
  // command throws and ends the test.
  const git = (...args: string[]) =>
    execFileSync("git", ["-C", folder, "-c", "user.name=a", "-c", "user.email=a@b", ...args], {
      stdio: "ignore",
    });
  git("init");
  // The password and the path both contain "@", so cutting at the first or the last one would give
  // a wrong address.
  git("remote", "add", "origin", "https://me:p@ss@example.com/a@b/c.git");
  for (const name of ["one", "two"]) await writeFile(join(folder, name), "1");
  git("add", ".");
  git("commit", "-m", "First");
  await writeFile(join(folder, "one"), "2");
  for (const name of ["new ä", "new 2"]) await writeFile(join(folder, name), "");
  // Looking at a repository mustn't start a program that its settings name.
  git("config", "core.fsmonitor", "touch started; false");
  // Only "one" differs from the commit, and the two new files count separately. A started
  // fsmonitor command could add a third, named "started".
  expect(await readGitStatus(folder)).toMatchObject({
    hasGitFolder: true,
    gitCliInstalled: true,
    gitCliVersion: expect.stringMatching(/^\d+\.\d+/),
    remoteOrigin: "https://example.com/a@b/c.git",
    dirtyFileCount: 1,
    untrackedFileCount: 2,
  });
});

it("tells a folder without a repository from one with", async () => {
  const status = await readGitStatus(folder);
  expect(status).toMatchObject({ hasGitFolder: false, remoteOrigin: null });
  // `toMatchObject` ignores extra properties, so the missing count needs its own check.
  expect(status).not.toHaveProperty("dirtyFileCount");
});
