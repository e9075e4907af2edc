/*
 * Runs `KeptTests` on real temporary folders and checks what is put back after a command and what
 * stays. Each test gets its own folder with one script, and holds a command open with `begin`
 * while it changes files. A plain `put` acts as a change by a command or another program.
 * `writeProjectFile`, `renameEntry`, `createFile` and `recordWrite` act as the user's own changes,
 * which have to survive.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import type { DagTestResult } from "../../contract";
import { createFile, renameEntry } from "../disk/editTree";
import { recordWrite } from "../disk/ownWrites";
import { writeProjectFile } from "../disk/writeFile";
import { KeptTests } from "./keptTests";
import { watchTests } from "./testRuns/watchTests";

async function openTests() {
  const plan = await mkdtemp(join(tmpdir(), "kept-tests-"));
  onTestFinished(() => rm(plan, { recursive: true, maxRetries: 10 }));
  const testDir = join(plan, "task");
  await mkdir(testDir);
  const put = (name: string, text: string) => writeFile(join(testDir, name), text);
  await put("run-tests.sh", "as given");
  const tellUser = vi.fn();
  const kept = new KeptTests(tellUser);
  /** runs tests whose script writes a log */
  const judge = (meanwhile: (() => Promise<unknown>)[] = []) =>
    kept.judge(testDir, async () => {
      const lookAgain = await watchTests({ testDir }, "run-tests.sh");
      // The content differs in each run, so a test can tell which run's log is on the disk.
      await put("log", crypto.randomUUID());
      // Each run takes one function from the list, so a repeated run gets the next one, or none.
      // The script is read after it, so `rawOutput` shows a change made during the run.
      await meanwhile.shift()?.();
      return { ...(await lookAgain()), rawOutput: await read("run-tests.sh") } as DagTestResult;
    });
  const read = (name: string) => readFile(join(testDir, name), "utf8");
  /** Waits until a command has started, and returns a function that ends it. */
  const begin = async (run: (work: () => Promise<void>) => Promise<unknown>) => {
    let end = () => {};
    const work = new Promise<void>((resolve) => {
      end = resolve;
    });
    let ended: Promise<unknown> = work;
    // Resolves once `KeptTests` calls the command, which it does after remembering the folder.
    // What a test writes from then on counts as a change made during the command.
    await new Promise<void>((started) => {
      ended = run(() => {
        started();
        return work;
      });
    });
    // The returned promise also covers the restoring, so the folder can be checked once it
    // resolves.
    return () => {
      end();
      return ended;
    };
  };
  return { testDir, put, read, kept, judge, begin, tellUser };
}

it.each(["keep", "keepFrom"] as const)(
  "leaves what the user saves, renames and deletes while a command runs, and undoes the command's own changes (%s)",
  async (way) => {
    const { testDir, put, read, kept, begin } = await openTests();
    await put("test.js", "wrong");
    await put("old.js", "");
    await put("deleted.js", "");
    const end = await begin((work) =>
      way === "keep" ? kept.keep([testDir], work) : kept.keepFrom(testDir, work),
    );
    // This write isn't recorded as the user's, so it is undone like a change by the command.
    await put("run-tests.sh", "formatted");
    await writeProjectFile(join(testDir, "test.js"), "corrected");
    await renameEntry(join(testDir, "old.js"), join(testDir, "new.js"));
    const deleted = join(testDir, "deleted.js");
    await recordWrite([deleted], () => rm(deleted));
    await mkdir(join(testDir, "data"));
    await createFile(join(testDir, "data/new.json"));
    // It lies beside the user's `new.json`. Only this file may go, and the folder has to stay.
    await put("data/built.json", "");
    await end();
    expect([await read("run-tests.sh"), await read("test.js")]).toEqual(["as given", "corrected"]);
    expect(await readdir(testDir, { recursive: true })).toEqual([
      "data",
      "new.js",
      "run-tests.sh",
      "test.js",
      join("data", "new.json"),
    ]);

    // The first record was dropped when its last user left. This command therefore starts from
    // "corrected", and that is what comes back, not "wrong".
    await kept.keep([testDir], () => put("test.js", "formatted"));
    expect(await read("test.js")).toBe("corrected");
  },
);

it("keeps what somebody has written in another program while a command ran, and tells of tests", async () => {
  const { testDir, put, read, kept, begin, tellUser } = await openTests();
  const end = await begin((work) => kept.keep([testDir], work));
  await put("run-tests.sh", "as given, and a case by hand");
  await put("notes.txt", "by hand");
  await put("log", "of a run");
  await end();
  expect([await read("run-tests.sh"), await readdir(testDir)]).toEqual(["as given", ["run-tests.sh"]]);
  // The versions are stored next to the test folder, so they don't show up among its files. Sorted
  // by name, the notes come before the script, which makes `names[1]` the script. The log is
  // removed without a version.
  const versions = join(testDir, "../Earlier versions");
  const names = (await readdir(versions)).sort();
  expect(await Promise.all(names.map((name) => readFile(join(versions, name), "utf8")))).toEqual([
    "by hand",
    "as given, and a case by hand",
  ]);
  // Three files were changed, but the user is told once, about the script.
  const text = expect.stringContaining("run-tests.sh was changed");
  expect(tellUser.mock.calls).toEqual([[text, join(testDir, "run-tests.sh"), join(versions, names[1])]]);
});

it("leaves what the tests wrote while another task's command runs, and takes away what that one wrote", async () => {
  const { testDir, put, read, kept, judge, begin } = await openTests();
  await judge();
  const endOther = await begin((work) => kept.keep([testDir], work));
  // This run shares the record of the open command. Its new log becomes part of the remembered
  // content, so `endOther` mustn't bring back the log of the first run.
  await judge();
  const log = await read("log");
  await put("run-tests.sh", "formatted");
  // The formatted script is restored before this command starts, so the command isn't blamed for
  // it and both lists are empty.
  expect(await kept.keepFrom(testDir, async () => {})).toMatchObject({ restored: [], removed: [] });
  await put("built.js", "");
  await endOther();
  expect(await readdir(testDir)).toEqual(["log", "run-tests.sh"]);
  expect([await read("log"), await read("run-tests.sh")]).toEqual([log, "as given"]);
});

it("judges again when another task's command changed the tests under a run, but not without end", async () => {
  const { testDir, put, read, kept, judge, begin } = await openTests();
  const spoil = () => put("run-tests.sh", crypto.randomUUID());
  const endOther = await begin((work) => kept.keep([testDir], work));
  // The other command ends while the tests still run. It can't restore the folder then, so `judge`
  // does it before the second run, which sees "as given".
  const spoilAndEnd = () => spoil().then(endOther);
  expect(await judge([spoilAndEnd])).toMatchObject({ rawOutput: "as given" });
  // No other command is open, so the change counts as the run's own. It is reported after one run
  // and not undone, which is why the script is written again below.
  expect((await judge([spoil])).changedTests).toEqual(["run-tests.sh"]);
  await put("run-tests.sh", "as given");
  const endNext = await begin((work) => kept.keep([testDir], work));
  // Nine changes are ready, but `judge` stops after three runs and returns the last result with
  // its changed tests.
  expect((await judge(Array(9).fill(spoil))).changedTests).toEqual(["run-tests.sh"]);
  await endNext();
  expect(await read("run-tests.sh")).toBe("as given");
});
