/*
 * Exercises runContainer and withContainer against a real Docker engine that the tests start and
 * end themselves, with its data, socket, log and image kept in one folder. The engine has to
 * answer before the image is built, and both come before the tests. The second test ends the
 * engine and starts it again on the same data, so starting and ending share their state through
 * module variables.
 */
import { execFileSync, spawn } from "node:child_process";
import { cpSync, mkdirSync, openSync, rmSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { DockerError, docker, runContainer, withContainer } from "../host/benchmarks/docker";
import { findProgram, skipFor } from "./support/programs";
import { makeFolder } from "./support/vantre";

// An engine of the test's own. Only root can start one, and many containers forbid it.
const mayRun = process.getuid?.() === 0 && Boolean(findProgram("dockerd") && findProgram("docker"));
let isRunning = false;
// Decided before each test, since isRunning is known only after beforeAll has tried to start the
// engine.
beforeEach((context) => {
  if (!isRunning) skipFor(context, "needs the Debian package docker.io, root, and a machine that allows it");
});

let home: Awaited<ReturnType<typeof makeFolder>>;
/**
 * Does nothing until startEngine replaces it, so afterAll can call it even when no engine was
 * started.
 */
let endEngine = async () => {};

async function startEngine(): Promise<void> {
  const at = (name: string) => join(home.path, name);
  const log = openSync(at("log"), "a");
  const flags = ["--bridge=none", "--iptables=false", "--ip6tables=false", "--storage-driver=vfs"];
  const places = ["--data-root", at("data"), "--exec-root", at("exec"), "--pidfile", at("pid")];
  const engine = spawn("dockerd", [...flags, ...places, "-H", `unix://${at("socket")}`], {
    stdio: ["ignore", log, log],
  });
  // Listens from the start, so an exit that comes before endEngine is still seen, and a second
  // call doesn't wait forever.
  const ended = new Promise((resolve) => engine.on("exit", resolve));
  endEngine = async () => {
    engine.kill();
    await ended;
    // Only the exec root goes. The data root stays, so that a restarted engine still knows its
    // containers.
    rmSync(at("exec"), { recursive: true, force: true });
  };
  await vi.waitFor(() => docker(["info"]), { timeout: 60_000, interval: 200 });
}

/** A shell, some programs, and the libraries that they load. */
async function makeImage(): Promise<void> {
  const root = join(home.path, "root");
  for (const program of ["bash", "sleep", "dd"].map((name) => findProgram(name) as string)) {
    // Takes each run of characters from a slash to the next space: "libc.so.6 => /lib/libc.so.6
    // (0x7f)" gives "/lib/libc.so.6". Lines without a path give nothing.
    const libraries = execFileSync("ldd", [program], { encoding: "utf8" }).match(/\/\S+/g) ?? [];
    for (const [from, to] of [
      [program, join("bin", program.split("/").at(-1) as string)],
      ...libraries.map((path) => [path, path]),
    ]) {
      mkdirSync(dirname(join(root, to)), { recursive: true });
      // Library paths are often symbolic links, so the file behind the link is copied under the
      // name that the loader looks for.
      cpSync(from, join(root, to), { dereference: true });
    }
  }
  execFileSync("tar", ["-C", root, "-cf", join(home.path, "image.tar"), "."]);
  await docker(["import", join(home.path, "image.tar"), "shell"]);
}

beforeAll(async () => {
  if (!mayRun) return;
  home = await makeFolder();
  process.env.DOCKER_HOST = `unix://${home.path}/socket`;
  // A failed start becomes false and the tests are skipped, but an error in makeImage still fails
  // them.
  isRunning = await startEngine().then(
    () => true,
    () => false,
  );
  if (isRunning) await makeImage();
});

afterAll(async () => {
  await endEngine();
  await home?.remove();
});

const run = (script: string) =>
  withContainer("practice", ["shell", "/bin/bash", "-c", script], () =>
    runContainer("practice", { mostDisk: 100_000_000 }),
  );
/**
 * With -a stopped containers count too, so an empty answer means removed and not merely ended.
 */
const containers = async () => (await docker(["ps", "-aq"])).trim();

it("tells how a container's program ended, and ends one that fills the disk", async () => {
  expect(await run("echo Hello; exit 3")).toMatchObject({ output: "Hello\n", exitCode: 3 });
  // 200 blocks of 1 MiB are 209,715,200 bytes, over the mostDisk of 100,000,000. The sleep keeps
  // the program from ending by itself soon after.
  expect(await run("dd if=/dev/zero of=/big bs=1M count=200; sleep 100")).toMatchObject({
    wroteTooMuch: true,
  });
  expect(await containers()).toBe("");
});

it("tells of an engine that ends, and removes the container when it's back", async () => {
  // Caught at once, because the rejection comes while the test is awaiting something else.
  const ended = run("echo Begun; sleep 100").catch((error) => error);
  await expect.poll(() => docker(["ps", "-q"]), { timeout: 30_000 }).not.toBe("");
  await endEngine();
  expect(await ended).toBeInstanceOf(DockerError);
  await startEngine();
  await expect.poll(containers, { timeout: 60_000 }).toBe("");
});
