/*
 * Runs real commands through the bash tool in a temporary project, to test where `findLastChecks`
 * splits a command and what follows from that. One test saves files while the last part runs, then
 * reverts the command's changes. The table compares the tool's output with that of a plain shell.
 * Each test has its own folder and file changes, but all share the shells.
 */
import { execFileSync } from "node:child_process";
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { threadsInPlace } from "../../../tests/support/threadsInPlace";
import { createFileChanges, type FileChanges } from "../../fileChanges/fileChanges";
import { listChanges } from "../../fileChanges/listChanges";
import { revertAll } from "../../fileChanges/revertFile";
import { Windows } from "../../windows/windows";
import { openCommandChanges } from "../changes/commandChanges";
import { createChatPaths } from "../paths/chatPaths";
import { type BashServices, createBash } from "../tools/bash";
import type { ToolContext } from "../tools/tool";
import { findLastChecks } from "./lastChecks";
import { createShells } from "./shells";

const CHAT = "chat";
const shells = createShells();
let folder: string;
let fileChanges: FileChanges;
let context: ToolContext;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "checks-"));
  const dataDir = join(folder, ".vantre", "data");
  await mkdir(dataDir, { recursive: true });
  fileChanges = createFileChanges({
    dataDir,
    windows: new Windows(),
    threads: threadsInPlace,
    reportDamage: console.error,
  });
  context = {
    callId: "call",
    chatId: CHAT,
    project: { id: folder, folder },
    mode: () => 4,
    signal: new AbortController().signal,
    paths: createChatPaths(
      folder,
      { isProjectThere: () => true, toolOutput: () => join(dataDir, "out") },
      async () => [folder],
    ),
    // Resolves at once, so a call that awaits it goes on without a user's answer.
    askFirst: async () => {},
    showOutput: () => {},
  };
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
});
afterAll(() => shells.stopAll());

const at = (name: string) => join(folder, name);

async function run(command: string): Promise<string> {
  const commandChanges = await openCommandChanges(
    join(folder, ".vantre"),
    console.error,
    fileChanges,
    threadsInPlace,
  );
  // Only these three services exist here. The casts hide from the type checker that the others are
  // undefined.
  const bash = createBash({ shells, fileChanges, commandChanges } as Partial<BashServices> as BashServices);
  const call = await bash.prepare({ command, description: "Try it" }, context);
  const { forModel } = await call.run();
  return String(forModel);
}

it("leaves what the user saves in another editor while a command only tests what it has changed", async () => {
  const read = (name: string) => readFile(at(name), "utf8");
  // The blank lines keep the command's edit in the first line apart from the line that the user
  // adds at the end.
  for (const name of ["a.js", "b.js", "c.js"]) await writeFile(at(name), "old();\n\n\nmore();\n");
  // The command's second part ends when somebody writes to the pipe.
  execFileSync("mkfifo", [at("pipe")]);
  // The spy still calls the real method. Its second call is the sign that `sed` is done and the
  // part that only reads begins.
  const begins = vi.spyOn(fileChanges, "beginCommand");
  const running = run("sed -i s/old/new/ a.js b.js && cat pipe | tail -1");
  await vi.waitFor(() => expect(begins).toHaveBeenCalledTimes(2));
  // Saving must wait for this promise, or the user's lines could be taken for the work of `sed`.
  await begins.mock.results[1].value;
  // Now `a.js` has changes by both, `b.js` only by the command and `c.js` only by the user.
  for (const name of ["a.js", "c.js"]) await writeFile(at(name), `${await read(name)}mine();\n`);
  await writeFile(at("pipe"), "passed");
  expect(await running).toContain("passed");
  await fileChanges.review(CHAT, listChanges);
  // Reverting must bring back `old();` in `a.js` and `b.js`, but keep each `mine();`.
  await fileChanges.decide(CHAT, (chat) => revertAll(chat));
  const before = "old();\n\n\nmore();\n";
  expect(await Promise.all(["a.js", "b.js", "c.js"].map(read))).toEqual([
    `${before}mine();\n`,
    before,
    `${before}mine();\n`,
  ]);
});

// The second column is the text from the found start to the end, or undefined if there's no such
// part. In `rm -f b || ls && echo one`, `ls` can't be the start because it follows `||`, so only
// `echo one` is left. A final `git commit` ends the search before anything is found.
it.each([
  ["echo 1 > a; ls a; cat a", "ls a; cat a"],
  ["cat > a <<'END'\n; ls\nls\nEND\n# Look.\ncat a | sort |\n tail -1", "cat a | sort |\n tail -1"],
  ["(echo 1; exit 3) > a; echo $? && ls a", "ls a"],
  ["set -e; [ -e b ] && echo 1 > a; echo $?", undefined],
  ["set -e; [ -e b ] && echo 1 > a\nls -a b || ls", "ls -a b || ls"],
  ["rm -f b || ls && echo one", "echo one"],
  ["rm b 2>/dev/null && ls; echo two; ls b", "ls; echo two; ls b"],
  ["echo '; ls' > a; echo 'b; ls \\' > c; sort \\\n c", "sort \\\n c"],
  ["for i in 1 2; do echo $i > a; cat a; done", undefined],
  ["{ echo 1 > a; cat a; }", undefined],
  ["echo 1 > a; ls; git commit -qm One", undefined],
  ["echo 1 > a & \\\n wait\nls a", "ls a"],
])("runs %j as the shell does, and finds its last checks", async (command, checks) => {
  const start = await findLastChecks(command, context);
  // `start` can't be 0 here, since the command's first part is never taken as the start.
  expect(start && command.slice(start)).toBe(checks);
  // The plain run has its own folder, so the files it makes don't change the second run. As the
  // name `.vantre` begins with a dot, `ls` doesn't list it in the project either.
  const cwd = at(".vantre/plain");
  await mkdir(cwd);
  // Errors go to the same stream as the output, so `printed` has both in the order in which they
  // were written.
  const { ended, stdout } = shells.run({ text: `exec 2>&1; ${command}`, cwd });
  const [{ code }, printed] = await Promise.all([ended, text(stdout)]);
  // A failed command rejects, and its message is compared instead. In the row that ends with `ls
  // b`, there's no `b`, so the exit code comes first, then `two` and the error of `ls`.
  const shown = await run(command).catch((error: Error) => error.message);
  expect(shown).toBe(`${code ? `Exit code ${code}\n` : ""}${printed}`);
});
