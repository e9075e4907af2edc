/*
 * Changes real files in a temporary folder and checks that `createPathWatch` notices. The first
 * test sets a depth, so folders are watched on each platform. The second leaves it at 0, for which
 * Windows looks at the file regularly instead. Both empty the watch before they delete the folder.
 */
import { mkdir, mkdtemp, readdir, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { replaceFile } from "./replaceFile";
import { createPathWatch } from "./watchPaths";

it("follows a folder and a file from before they exist, through their removal and return", async () => {
  const root = await mkdtemp(join(tmpdir(), "watch-"));
  const folder = join(root, ".vantre", "commands");
  const file = join(root, ".mcp.json");
  let told = () => {};
  const watch = createPathWatch(() => told(), { depth: 1, quietMs: 30 });
  onTestFinished(async () => {
    await watch.set([]);
    await rm(root, { recursive: true });
  });
  await watch.set([folder, file]);

  const steps = [
    () => mkdir(join(folder, "web"), { recursive: true }),
    () => writeFile(join(folder, "web", "deploy.md"), "one"),
    () => rm(join(root, ".vantre"), { recursive: true }),
    () => mkdir(folder, { recursive: true }),
    () => writeFile(join(folder, "review.md"), "two"),
    () => writeFile(file, "{}"),
    () => replaceFile(file, "{ }"),
  ];
  for (const step of steps) {
    // The promise is made before the step, or a call of `told` during the step would be missed.
    const noticed = new Promise((resolve) => (told = () => resolve(true)));
    await step();
    expect(await noticed).toBe(true);
  }
});

it("follows a file, and still lets the user delete its folder", async () => {
  const root = await mkdtemp(join(tmpdir(), "watch-"));
  const file = join(root, "site", "css", "page.css");
  let told = 0;
  const watch = createPathWatch(() => told++);
  onTestFinished(async () => {
    await watch.set([]);
    await rm(root, { recursive: true });
  });
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, "one");
  await watch.set([file]);
  await vi.waitFor(
    async () => {
      // Where files are looked at regularly, the first look may come after the first write and
      // find nothing new. So each try writes again.
      await writeFile(file, `two ${Date.now()}`);
      expect(told).toBeGreaterThan(0);
    },
    { timeout: 10_000, interval: 500 },
  );
  // The watch is still on here, since only then could it block the deletion.
  await rm(join(root, "site"), { recursive: true });
  expect(await readdir(root)).toEqual([]);
});
