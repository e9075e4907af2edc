/*
 * Runs shell commands that write to files in a temporary folder, and checks what the files and the
 * task updates hold afterwards. Tasks and notifications are stubs, so a call of update is the sign
 * that a command has ended and its output has been read.
 */
import { mkdtemp, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { createShells } from "../commands/shells";
import { createBackgroundCommands } from "./backgroundCommands";
import { readOutput } from "./readOutput";

it("begins the output of a command anew before it fills the disk, and goes on from there", async () => {
  const folder = await mkdtemp(join(tmpdir(), "background-"));
  const shells = createShells();
  // The shells stop first, since a command that still runs could write to the folder while it is
  // removed.
  onTestFinished(async () => {
    await shells.stopAll();
    await rm(folder, { recursive: true });
  });
  const update = vi.fn();
  // An awaited task sends no notification, so the code under test returns right after update.
  const tasks = { add: vi.fn(), get: () => null, update, isAwaited: () => true };
  const commands = createBackgroundCommands(shells, tasks, { add: vi.fn() }, 100_000);
  const outputFile = join(folder, "out.txt");
  // The first seq prints 588,895 bytes, well over the limit of 100,000. The loop then holds the
  // command back until the file has been cut, so the numbers 1 to 6 are sure to come after the
  // cut.
  await commands.start({
    command: `seq 1 100000; while [ "$(wc -c <out.txt)" -gt 100000 ]; do sleep 0.05; done; seq 1 3; seq 4 6 >&2`,
    cwd: folder,
    env: {},
    chatId: "chat",
    toolCallId: "call",
    outputFile: () => outputFile,
  });
  await vi.waitFor(() => expect(update).toHaveBeenCalled(), 20_000);
  // This position lies beyond the end of the shortened file, as for a reader that had read on
  // before the cut. Such a reader must get the file from its start.
  const whereItHadCome = 90_000;
  const { text } = await readOutput(outputFile, whereItHadCome);
  expect(text).toMatch(/^\[What was printed before is gone.*\]\n1\n2\n3\n4\n5\n6\n$/);
  // The text is plain ASCII, so bytes equal characters. Output that went on at its old offset
  // would leave a gap and make the file far larger.
  expect((await stat(outputFile)).size).toBe(text.length);
});

it("tells a command that has ended by itself from a server that was stopped", async () => {
  const folder = await mkdtemp(join(tmpdir(), "background-"));
  const shells = createShells();
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
  const [add, update] = [vi.fn(), vi.fn()];
  // An empty note isn't appended, so only the command that ended by itself gets one, after a line
  // break.
  const whenEnded = async (wasStopped: boolean) => (wasStopped ? "" : "Over.");
  const tasks = { add, get: () => null, update, isAwaited: () => true };
  const commands = createBackgroundCommands(shells, tasks, { add: vi.fn() });
  const about = { cwd: folder, env: {}, chatId: "chat", toolCallId: "call", whenEnded };
  for (const command of ["exit 3", "sleep 60", "sleep 61"])
    await commands.start({ ...about, command, outputFile: () => join(folder, `${command}.txt`) });
  await vi.waitFor(() => expect(update).toHaveBeenCalledTimes(1));
  // The second call of add belongs to "sleep 60", and its second argument holds the stop function.
  // "sleep 61" is ended through the shells instead, and both must count as stopped.
  await add.mock.calls[1][1].stop();
  await shells.stopAll();
  await vi.waitFor(() => expect(update).toHaveBeenCalledTimes(3));
  expect(update.mock.calls.map(([, { result }]) => result)).toEqual(["\nOver.", "", ""]);
});

it("reads a long output in parts that cut no character", async () => {
  const folder = await mkdtemp(join(tmpdir(), "background-"));
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
  const path = join(folder, "out.txt");
  // The single "a" shifts each two-byte "é" to an odd offset, so a cut after an even number of
  // bytes would split one. The file has 40,001 bytes.
  const output = `a${"é".repeat(20_000)}`;
  await writeFile(path, output);
  const first = await readOutput(path);
  expect(first.text + (await readOutput(path, first.next)).text).toBe(output);
});
