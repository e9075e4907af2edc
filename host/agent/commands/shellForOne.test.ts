/*
 * Runs real bash processes through `startShellForOne`, a new one for each command, and checks the
 * streams, the exit code and the fate of processes that are left running.
 */
import { text } from "node:stream/consumers";
import { expect, it } from "vitest";
import { findBash } from "../../system/findBash";
import { startShellForOne } from "./shellForOne";

const start = (command: string) => startShellForOne(findBash() as string, {}).run(command);

async function run(command: string) {
  const { stdout, stderr, code, endWhatIsLeft } = start(command);
  const [output, errors, exitCode, left] = await Promise.all([
    text(stdout),
    text(stderr),
    code,
    endWhatIsLeft(),
  ]);
  return { output, errors, exitCode, left };
}

it("gives a command no input, and its output and exit code as they are", async () => {
  const command = "cat; echo 'out'; echo err >&2; exit 3";
  expect(await run(command)).toEqual({ output: "out\n", errors: "err\n", exitCode: 3, left: false });
});

it("ends what a command leaves running, and says so", async () => {
  // The script reports the leftover `sleep` by a mark on stderr, so the empty `errors` also shows
  // that the mark is cut out.
  expect(await run("sleep 60 & echo on")).toEqual({ output: "on\n", errors: "", exitCode: 0, left: true });
});

it("ends a command with what it started once its input ends, as it does with the host", async () => {
  const { stdout, code, endAll } = start("trap '' TERM; (trap '' TERM; sleep 60) & echo on; wait");
  await new Promise((resolve) => stdout.once("data", resolve));
  await endAll();
  // Both processes ignore TERM, so the script sends KILL after ten checks: 128 + 9 = 137.
  expect(await code).toBe(137);
  expect(await text(stdout)).toBe("");
});
