/*
 * Runs real commands through one shared `createShells` and checks how they end, what they print
 * and which processes outlive them. `run` gathers both streams and the end of a command, while
 * tests that stop a command midway call `shells.run` themselves. One shell may serve several tests
 * in turn, so a command mustn't leave a trace for the next. The test that kills the host makes its
 * shells in a second Node process.
 */
import { spawn } from "node:child_process";
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { finished } from "node:stream/promises";
import { afterAll, describe, expect, it, onTestFinished } from "vitest";
import { processes } from "../../../tests/support/processes";
import { needsProgram } from "../../../tests/support/programs";
import { shellIn } from "../../../tests/support/repository";
import { AUTOMATIC, listSteps, readPlace } from "../../system/git/automaticCommits";
import { SHELL_FUNCTIONS } from "./shellFunctions";
import { createShells } from "./shells";

const shells = createShells(SHELL_FUNCTIONS, () => ({ VANTRE_COMMITS_AS: AUTOMATIC }));
afterAll(() => shells.stopAll());

async function run(text: string) {
  const command = shells.run({ text, cwd: "/tmp", env: { GREETING: "it's me" } });
  let output = "";
  let stderr = "";
  command.stdout.on("data", (chunk) => {
    output += chunk;
  });
  command.stderr.on("data", (chunk) => {
    stderr += chunk;
  });
  // `ended` alone doesn't promise that the last chunks have been read, so the streams are awaited
  // too.
  const [end] = await Promise.all([command.ended, finished(command.stdout), finished(command.stderr)]);
  return { ...end, output, stderr };
}

const isAlive = (pid: number) => processes().some((running) => running.pid === pid);

it("runs commands one after another, each in a state of its own", async () => {
  const end = { leftProcesses: false, wasStopped: false, stderr: "" };
  expect(await run('echo "$GREETING"; pwd; cd /; export GREETING=; exit 3')).toEqual({
    ...end,
    code: 3,
    output: "it's me\n/tmp\n",
  });
  // The same output again shows that the `cd`, the emptied variable and the `exit` of the command
  // before stayed in that command.
  expect(await run('echo "$GREETING"; pwd')).toEqual({ ...end, code: 0, output: "it's me\n/tmp\n" });
  // `$BASHPID` is the process that runs the command, so its shell survives to report 128 + 9 =
  // 137. Further down, `$$` is the shell itself: nobody is left to report a code, hence null, and
  // the next command needs a new shell.
  expect(await run("printf 'no end'; kill -9 $BASHPID")).toEqual({ ...end, code: 137, output: "no end" });
  // `cat` would hang here if the command had an open input.
  expect(await run("cat; head -c 300000 /dev/zero | tr '\\0' x")).toMatchObject({
    code: 0,
    output: "x".repeat(300_000),
  });
  expect(await run("if")).toMatchObject({ code: 2, stderr: expect.stringContaining("syntax error") });
  expect(await run("kill -9 $$")).toMatchObject({ code: null });
  expect(await run("echo still here")).toMatchObject({ output: "still here\n" });
});

it("writes to the output's file also why a command can't be read", async () => {
  const folder = await mkdtemp(join(tmpdir(), "shells-"));
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
  const outputFile = join(folder, "out.txt");
  await shells.run({ text: 'echo "no end', cwd: "/tmp", outputFile }).ended;
  expect(await readFile(outputFile, "utf8")).toContain("unexpected EOF");
});

it("gives the whole output, whatever a command prints", async () => {
  // Bash reads `$100` as `$1`, which is empty, followed by `00`. `ps` and `set` print process
  // arguments and shell variables; nothing among them may be taken for the end of the output.
  expect(await run('echo "It costs $100"; ps -eo args; set; echo "$@ the end"')).toMatchObject({
    output: expect.stringMatching(/^It costs 00\n.* the end\n$/s),
  });
});

describe("in a repository", () => {
  needsProgram("git");

  // The last case has options before the subcommand. The `git` function counts past them: `-C`
  // takes a value, so `at` goes from 1 to 3, then `--no-pager` moves it to 4, where `clean`
  // stands.
  it.each(["clean -fdx", "clean -f -dX", "clean -fdx .", "-C . --no-pager clean -fdX"])(
    "keeps the chats when the project is cleaned with git %s",
    async (how) => {
      // Excluding `*` makes git ignore both folders, so `-x` and `-X` would each delete them. That
      // `dist` is gone afterwards proves that the cleaning took place.
      const project = `cd "$(mktemp -d)"; git init -q; echo '*' > .git/info/exclude; mkdir -p .vantre/chats dist`;
      const { output } = await run(
        `${project}; touch .vantre/chats/a dist/b; git ${how} >/dev/null; find * .vantre`,
      );
      expect(output).toBe(".vantre\n.vantre/chats\n.vantre/chats/a\n");
    },
  );

  it("tells the agent's commits apart from the user's, and finds the way back to the last branch", async () => {
    const root = await mkdtemp(join(tmpdir(), "shells-"));
    onTestFinished(() => rm(root, { recursive: true, maxRetries: 10 }));
    const sh = shellIn(root);
    sh("git init -qb main; git commit -q --allow-empty -m One");
    const commit = "-c user.name=Ada -c user.email=ada@example.com commit -q --allow-empty -m";
    const stepsOf = async (make: () => unknown) => {
      const before = String(await readPlace(root));
      await make();
      return listSteps(root, before, String(await readPlace(root)));
    };
    // `toMatchObject` also compares the length of arrays, so the commit must be the one step
    // listed, although the command switches branches too.
    expect(await stepsOf(() => run(`cd ${root}; git switch -qc side; git ${commit} Two`))).toMatchObject([
      { isAutomatic: true },
    ]);
    expect(await stepsOf(() => sh(`git ${commit} Three`))).toMatchObject([{ isAutomatic: false }]);
    expect(sh("git switch -q -; git branch --show-current")).toBe("main");
  });
});

// `timeout` leaves its command's process group.
describe.each(["sleep 60", "timeout 60 sleep 60"])("%s", (program) => {
  it("ends when its command is stopped", async () => {
    const command = shells.run({ text: `${program} & echo $!; sleep 60`, cwd: "/tmp" });
    // `$!` is the process id of `program`; `Number` ignores the line end after it.
    const background = Number(await new Promise((resolve) => command.stdout.once("data", resolve)));
    expect(isAlive(background)).toBe(true);
    await command.stop();
    expect(isAlive(background)).toBe(false);
  });

  it("isn't left behind when its command ends", async () => {
    const { output, leftProcesses } = await run(`${program} >/dev/null 2>&1 & echo $!`);
    expect(leftProcesses).toBe(true);
    expect(isAlive(Number(output))).toBe(false);
  });
});

// SIGKILL leaves the host no chance to clean up, so the processes must end without its help.
// Killing a separate Node process keeps the test itself alive.
it("ends commands even when the host is killed", async () => {
  const host = spawn(
    process.execPath,
    [
      "--import",
      "tsx",
      "--input-type=module",
      "-e",
      `
    import { createShells } from ${JSON.stringify(new URL("./shells.ts", import.meta.url).pathname)};
    const command = createShells().run({ text: "echo $$; timeout 60 sleep 60 & sleep 60", cwd: "/tmp" });
    command.stdout.on("data", (pid) => process.stdout.write(pid));
  `,
    ],
    { stdio: ["ignore", "pipe", "inherit"] },
  );
  const pid = Number(await new Promise((resolve) => host.stdout.once("data", resolve)));
  host.kill("SIGKILL");
  // The shell ends some time after the host, so this asks repeatedly.
  await expect.poll(() => isAlive(pid)).toBe(false);
});

it("runs nothing of a command that is stopped while its shell still reads it", async () => {
  await run("true");
  // The shell reads byte by byte, so 90,000 characters keep it busy when `stop` comes. A remainder
  // left unread would show up in the next command's output.
  await shells.run({ text: `: ${"x".repeat(90_000)}; echo stopped`, cwd: "/tmp" }).stop();
  expect(await run("echo next")).toMatchObject({ code: 0, output: "next\n", stderr: "" });
});
