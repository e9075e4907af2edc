import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import { lstat, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { moveToTrash } from "./moveToTrash";

/** The disk with this folder can't have its own trash, and fails when the original is removed. */
const failing = vi.hoisted(() => ({ folder: "" }));
vi.mock("node:fs/promises", async (importOriginal) => {
  const real = await importOriginal<typeof import("node:fs/promises")>();
  const unless = (isFailing: boolean) => (isFailing ? Promise.reject(new Error("silent")) : undefined);
  return {
    ...real,
    mkdir: (...args: Parameters<typeof real.mkdir>) =>
      unless(failing.folder !== "" && String(args[0]).includes(".Trash-")) ?? real.mkdir(...args),
    rm: (...args: Parameters<typeof real.rm>) => unless(args[0] === failing.folder) ?? real.rm(...args),
  };
});

const OTHER_DISK = "/dev/shm";
let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "vantre-trash-"));
  vi.stubEnv("XDG_DATA_HOME", join(folder, "home"));
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});

it("keeps everything that was deleted, also under the same name", async () => {
  for (const text of ["first", "second"]) {
    await writeFile(join(folder, "a b.txt"), text);
    await moveToTrash(join(folder, "a b.txt"));
  }
  const trash = join(folder, "home/Trash");
  expect(await readFile(join(trash, "files/a b.txt"), "utf8")).toBe("first");
  expect(await readFile(join(trash, "files/a b.txt.2"), "utf8")).toBe("second");
  expect(await readFile(join(trash, "info/a b.txt.2.trashinfo"), "utf8")).toMatch(
    /^\[Trash Info\]\nPath=.*\/a%20b\.txt\nDeletionDate=\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\n$/,
  );
  const long = `${"名".repeat(83)}.txt`;
  await writeFile(join(folder, long), "long");
  await moveToTrash(join(folder, long));
  expect(await readFile(join(trash, `files/${"名".repeat(78)}.txt`), "utf8")).toBe("long");
  await expect(moveToTrash(join(folder, "gone"))).rejects.toThrow("ENOENT");
});

it("writes over nothing in the trash that has lost its note", async () => {
  const files = join(folder, "home/Trash/files");
  await mkdir(files, { recursive: true });
  await writeFile(join(files, "a.txt"), "lost");
  await writeFile(join(folder, "a.txt"), "new");
  await moveToTrash(join(folder, "a.txt"));
  expect(await readFile(join(files, "a.txt"), "utf8")).toBe("lost");
  expect(await readFile(join(files, "a.txt.2"), "utf8")).toBe("new");
});

it.runIf(existsSync(OTHER_DISK))("uses the trash of each disk on a Mac too", async () => {
  const platform = vi.spyOn(process, "platform", "get").mockReturnValue("darwin");
  onTestFinished(() => platform.mockRestore());
  vi.stubEnv("HOME", folder);
  await mkdir(join(folder, ".Trash"));
  const other = await mkdtemp(join(OTHER_DISK, "vantre-trash-"));
  onTestFinished(() => rm(other, { recursive: true, maxRetries: 10 }));
  const isOtherDisk = (await lstat(other)).dev !== (await lstat(folder)).dev;
  const trashes = [
    [folder, join(folder, ".Trash")],
    [other, isOtherDisk ? join(OTHER_DISK, ".Trashes", `${process.getuid?.()}`) : join(folder, ".Trash")],
  ];
  for (const [place, trash] of trashes) {
    const name = `${basename(other)}-${basename(place)}`;
    await writeFile(join(place, name), place);
    await moveToTrash(join(place, name));
    expect(await readFile(join(trash, name), "utf8")).toBe(place);
    await rm(join(trash, name));
  }
});

it.runIf(existsSync(OTHER_DISK))("uses the trash of the disk that the file is on", async () => {
  const other = await mkdtemp(join(OTHER_DISK, "vantre-trash-"));
  const isOtherDisk = (await lstat(other)).dev !== (await lstat(folder)).dev;
  await mkdir(join(other, "box"));
  await writeFile(join(other, "box/a.txt"), "a");
  await moveToTrash(join(other, "box"));
  const trash = isOtherDisk ? join(OTHER_DISK, `.Trash-${process.getuid?.()}`) : join(folder, "home/Trash");
  expect(await readFile(join(trash, "files/box/a.txt"), "utf8")).toBe("a");
  await rm(join(trash, "files/box"), { recursive: true });
  await rm(join(trash, "info/box.trashinfo"));
  await rm(other, { recursive: true });
});

it.runIf(existsSync(OTHER_DISK))(
  "keeps the way back when a folder on another disk can't be removed",
  async () => {
    const other = await mkdtemp(join(OTHER_DISK, "vantre-trash-"));
    onTestFinished(() => rm(other, { recursive: true, maxRetries: 10 }));
    if ((await lstat(other)).dev === (await lstat(folder)).dev) return;
    failing.folder = join(other, "box");
    onTestFinished(() => {
      failing.folder = "";
    });
    await mkdir(failing.folder);
    await writeFile(join(failing.folder, "a.txt"), "a");
    await expect(moveToTrash(failing.folder)).rejects.toThrow("silent");
    const trash = join(folder, "home/Trash");
    expect(await readFile(join(trash, "files/box/a.txt"), "utf8")).toBe("a");
    expect(existsSync(join(trash, "info/box.trashinfo"))).toBe(true);
  },
);

it.runIf(existsSync(OTHER_DISK))(
  "leaves nothing of a folder that can't be copied from its disk",
  async () => {
    const other = await mkdtemp(join(OTHER_DISK, "vantre-trash-"));
    onTestFinished(() => rm(other, { recursive: true, maxRetries: 10 }));
    if ((await lstat(other)).dev === (await lstat(folder)).dev) return;
    failing.folder = other;
    onTestFinished(() => {
      failing.folder = "";
    });
    await mkdir(join(other, "box"));
    execFileSync("mkfifo", [join(other, "box/pipe")]);
    await expect(moveToTrash(join(other, "box"))).rejects.toThrow("FIFO");
    expect(await readdir(join(folder, "home/Trash/files"))).toEqual([]);
    expect(await readdir(join(other, "box"))).toEqual(["pipe"]);
  },
);
