/*
 * Runs `runGit` on real repositories in temporary folders, whose settings name a script or command
 * that leaves a file behind when it runs. Whether that file exists tells if git started the
 * program. The table's cases check this for an "unasked" command first and then for an "asked"
 * one, since the file would stay after the latter.
 */
import { execSync } from "node:child_process";
import { existsSync } from "node:fs";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { needsProgram } from "../../../tests/support/programs";
import { type GitReason, runGit } from "./runGit";

needsProgram("git");

const COMMIT = "git add -A; git -c user.name=a -c user.email=a@b commit -m One";
/**
 * The new content is as long as the committed one, 2 bytes each. So the size doesn't give the
 * change away, and git has to put the file through the filter to compare it.
 */
const FILTER = "git config filter.x.clean $TRAP; echo '* filter=x' > .git/info/attributes; echo 2 > a";
/**
 * The name becomes part of printf's format, so `\377` turns into the single byte 0xFF, which isn't
 * valid UTF-8.
 */
const filterNamed = (name: string) =>
  `printf '[filter "${name}"]\\nclean=%s' $TRAP >> .git/config; printf '* filter=${name}' > .gitattributes; echo 2 > a`;

// The last column tells whether the "unasked" command succeeds. It's false where `-c` can't
// override the filter's name, and where an object is missing that git may not fetch.
it.each([
  ["a filter", "status", `${FILTER}; git config filter.x.required true`, true],
  [
    "a filter in an included file",
    "status",
    "git config include.path ../more\ngit config -f more filter.x.process $TRAP; echo '* filter=x' > .gitattributes; echo 2 > a",
    true,
  ],
  ["a filter with = in its name", "status", filterNamed("a=b"), false],
  ["a filter whose name is no text", "status", filterNamed("\\377"), false],
  [
    "a submodule's filter",
    "status",
    `git init sub; (cd sub; echo 1 > a; ${COMMIT}); git config -f .gitmodules submodule.s.path sub; git config submodule.s.ignore none; ${COMMIT}; cd sub; ${FILTER}`,
    true,
  ],
  ["a hook", "diff", "cp $TRAP .git/hooks/post-index-change; touch -t 200001010000 a", true],
  ["a program for differences", "diff", "git config diff.external $TRAP; echo 2 > a", true],
  ["a converter", "show", "git config diff.x.textconv $TRAP; echo '* diff=x' > .gitattributes", true],
  [
    "the remote of a partial clone",
    "show",
    "git remote add origin ext::$TRAP; git config remote.origin.promisor true; git config protocol.ext.allow always; rm -rf .git/objects/$(git rev-parse HEAD:a | cut -c1-2)",
    false,
  ],
])("doesn't start %s", async (_what, command, setUp, isReadable) => {
  const folder = await mkdtemp(join(tmpdir(), "git-"));
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
  const trap = join(folder, "trap");
  const repository = join(folder, "r");
  execSync(`printf '#!/bin/sh\\ntouch ${trap}.ran' > trap; chmod +x trap; git init r`, {
    cwd: folder,
    stdio: "ignore",
  });
  // Only the included file's case has two steps. The second one changes that file but not
  // `.git/config`, so settings remembered by the state of `.git/config` would miss the filter.
  for (const step of [`echo 1 > a; ${COMMIT}`, ...setUp.split("\n")]) {
    // The repository's settings are known from here on, and each step changes them.
    await runGit("unasked", repository, ["status"]);
    execSync(step, { cwd: repository, env: { ...process.env, TRAP: trap }, stdio: "ignore" });
  }
  const succeeds = (reason: GitReason) =>
    runGit(reason, repository, [command]).then(
      () => true,
      () => false,
    );
  expect(await succeeds("unasked")).toBe(isReadable);
  expect(existsSync(`${trap}.ran`)).toBe(false);

  // When the user asks, the trap runs. So the check above would notice it.
  execSync("touch -c -t 200101010000 r/a", { cwd: folder });
  // The result doesn't matter here, since the trap prints nothing and git may fail because of it.
  await succeeds("asked");
  expect(existsSync(`${trap}.ran`)).toBe(true);
});

it("starts no filter of somebody else's repository, also once the user trusts its folder", async () => {
  const folder = await mkdtemp(join(tmpdir(), "git-"));
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
  // Keeps `git config --global` below from changing the settings of whoever runs the test.
  vi.stubEnv("GIT_CONFIG_GLOBAL", join(folder, "config"));
  onTestFinished(() => void vi.unstubAllEnvs());
  const run = (command: string) => execSync(command, { cwd: folder, stdio: "ignore" });
  run(`git init .; echo 1 > a; ${COMMIT}; git config filter.x.clean 'touch ran; cat'`);
  // The attribute comes after the commit, whose `git add` would otherwise run the filter and
  // create `ran`.
  run("echo '* filter=x' > .git/info/attributes; echo 2 > a");
  vi.stubEnv("GIT_TEST_ASSUME_DIFFERENT_OWNER", "1");
  await expect(runGit("unasked", folder, ["status"])).rejects.toThrow("dubious ownership");
  run("git config --global safe.directory '*'");
  // Trusting the folder leaves `.git/config` as it was. If the incomplete settings from the
  // refused call had been kept, the filter would be unknown here and would run.
  await runGit("unasked", folder, ["status"]);
  expect(existsSync(join(folder, "ran"))).toBe(false);
});
