/*
 * A child process installs the guard on a simulated mount table and runs the same set of calls
 * four times: while the disk answers, while it's silent but comes back after 1.5 seconds, while it
 * stays silent, and after it has recovered. Two more measurements follow, on how many calls run at
 * once. The child prints everything as one JSON array, and the test compares its entries in that
 * order.
 */
import { spawn } from "node:child_process";
import { text } from "node:stream/consumers";
import { expect, it, onTestFinished } from "vitest";
import { makeFolder } from "../../tests/support/vantre";

/**
 * As JSON, the address is already a quoted string, so it can stand in the script's import as it
 * is.
 */
const MODULE = JSON.stringify(new URL("./silentDisks.ts", import.meta.url).href);

/** Runs in a process of its own, since it changes all calls there. `disk` is silent while `quiet` exists. */
const SCRIPT = `
import { execFileSync, spawn } from "node:child_process";
import fs, { existsSync, lstatSync, readdirSync, realpathSync, rmSync, statSync, writeFileSync } from "node:fs";
import { access, copyFile, mkdir, open, readFile, rename, rm, writeFile } from "node:fs/promises";
import { guardAgainstSilentDisks } from ${MODULE};

const root = realpathSync(process.argv[1]);
const [disk, quiet, local, other, auto] = ["disk with space", "quiet", "local", "other", "auto"].map((name) => root + "/" + name);
execFileSync("mkdir", ["-p", disk + "/app", other, auto]);
execFileSync("ln", ["-s", disk, root + "/link"]);
execFileSync("mkfifo", [disk + "/never ends"]);
for (const path of [disk + "/a", local, other + "/a"]) writeFileSync(path, "text");

let unlinking = 0;
let mostUnlinking = 0;
const { unlink } = fs;
fs.unlink = (path, tell) => {
  mostUnlinking = Math.max(mostUnlinking, ++unlinking);
  unlink(path, (...answer) => {
    unlinking--;
    tell(...answer);
  });
};
guardAgainstSilentDisks(root + "/data", {
  read: () => [disk, other, auto].map((top, nth) =>
    nth + " 1 0:1 / " + top.replaceAll(" ", "\\\\040") + " rw shared:1 - " + (top === auto ? "autofs" : "nfs4") + " host rw").join("\\n"),
  touch: \`
    const { parentPort } = require("node:worker_threads");
    const { existsSync } = require("node:fs");
    const rest = new Int32Array(new SharedArrayBuffer(4));
    parentPort.on("message", ({ path, number, hasAnswered }) => {
      while (!path.startsWith(\${JSON.stringify(other)}) && existsSync(\${JSON.stringify(quiet)})) Atomics.wait(rest, 0, 0, 20);
      Atomics.store(hasAnswered, 0, 1);
      Atomics.notify(hasAnswered, 0);
      parentPort.postMessage(number);
    });\`,
});

const calls = {
  look: () => statSync(disk + "/a").size,
  list: () => readdirSync(disk + "/app").length,
  exists: () => existsSync(disk + "/a"),
  mountedByUse: () => existsSync(auto),
  byLink: () => realpathSync.native(root + "/link/a").endsWith("/a"),
  read: () => readFile(root + "/link/a", "utf8"),
  moveThere: () => rename(local, disk + "/a").then(() => rename(disk + "/a", local)).then(() => writeFileSync(disk + "/a", "text")),
  copyThere: () => copyFile(other + "/a", disk + "/copy"),
  remove: () => rm(disk + "/copy"),
  start: () => new Promise((resolve) => spawn("true", { cwd: disk }).on("exit", resolve)),
  elsewhere: () => readFile(local, "utf8"),
  linkItself: () => lstatSync(root + "/link").isSymbolicLink(),
  findsProgramsThere: () => new Promise((resolve) =>
    spawn("sh", ["-c", 'case $PATH in *disk*) exit 1; esac'], { env: { PATH: disk + ":" + process.env.PATH } })
      .on("exit", (code) => resolve(code === 1))),
};
async function tryAll() {
  const results = {};
  for (const [name, call] of Object.entries(calls))
    results[name] = await (async () => call())().catch(({ code }) => code) ?? "done";
  return results;
}
const results = [await tryAll()];
writeFileSync(quiet, "");
setTimeout(rmSync, 1500, quiet);
results.push(await tryAll());
writeFileSync(quiet, "");
results.push(await tryAll());
rmSync(quiet);
while (await access(disk).then(() => false, () => true)) await new Promise((resolve) => setTimeout(resolve, 20));
results.push(await tryAll());

// More than there are threads.
await mkdir(disk + "/many");
for (let nth = 0; nth < 9; nth++) await writeFile(disk + "/many/" + nth, "");
await rm(disk + "/many", { recursive: true });
results.push(mostUnlinking);
const file = await open(disk + "/a");
for (let count = 0; count < 6; count++) readFile(disk + "/never ends").catch(() => {});
file.stat();
results.push(await readFile(local, "utf8"));
writeFileSync(quiet, "");
process.stdout.write(JSON.stringify(results), () => process.exit());
`;

it.skipIf(process.platform === "win32")(
  "fails what would wait for a silent disk, and nothing else",
  async () => {
    const folder = await makeFolder();
    onTestFinished(folder.remove);
    // tsx lets the child import the TypeScript module. With "-e" there is no script file, so the
    // folder is `process.argv[1]` there.
    const args = ["--import", "tsx", "--input-type=module", "-e", SCRIPT, folder.path];
    const host = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
    // The output is complete only when the child's stdout closes. The child makes the disk silent
    // again just before it exits, so this also needs a process that can end in that state.
    const [before, late, silent, after, unlinking, beside] = JSON.parse(await text(host.stdout));
    // `look` is the size of "text", `list` counts the entries of an empty folder, and `start` is
    // an exit code. "done" stands for calls that return nothing.
    const answered = {
      look: 4,
      list: 0,
      exists: true,
      mountedByUse: true,
      byLink: true,
      read: "text",
      moveThere: "done",
      copyThere: "done",
      remove: "done",
      start: 0,
    };
    // These must work in each round: one reads a file outside the disk, the other looks at a link
    // without following it to the disk.
    const elsewhere = { elsewhere: "text", linkItself: true };
    expect(before).toEqual({ ...answered, ...elsewhere, findsProgramsThere: true });
    // `tryAll` records the code of a failed call in place of its result.
    const timedOut = Object.fromEntries(Object.keys(answered).map((call) => [call, "ETIMEDOUT"]));
    // Only what would hold the loop doesn't wait for a slow one.
    const { look, list, exists, mountedByUse, byLink } = timedOut;
    // The asynchronous `read` waits until the timer has removed `quiet`. The calls after it,
    // `start` among them, therefore meet a disk that answers again.
    expect(late).toEqual({ ...before, look, list, exists, mountedByUse, byLink });
    // The guard takes the silent disk's folder out of PATH, so the shell no longer finds "disk" in
    // it and exits with 0 instead of 1.
    expect(silent).toEqual({ ...timedOut, ...elsewhere, findsProgramsThere: false });
    // The rounds are comparable because `moveThere` puts both files back and `remove` deletes the
    // copy. In the silent round, the first rename already fails, so nothing is moved.
    expect(after).toEqual(before);
    // The script wraps `fs.unlink` before the guard does, so it counts the calls that the guard
    // lets through. Of the nine files that `rm` deletes, two at most may be under way together.
    expect(unlinking).toBe(2);
    // Six reads of a pipe that nobody writes to never end. Without a limit they would occupy all
    // four threads, and the read of the local file would never get its turn.
    expect(beside).toBe("text");
  },
);
