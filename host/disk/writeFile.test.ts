/*
 * Runs `writeProjectFile` and `writeText` on real files in a temporary folder, which is made anew
 * for each test and deleted afterwards. The tests compare what is on the disk, mostly as text read
 * in a stated encoding, and list the folder to see whether temporary files stay behind. The last
 * test writes from a child process, since it needs a limit on file sizes.
 */
import { spawnSync } from "node:child_process";
import {
  chmod,
  link,
  lstat,
  mkdtemp,
  readdir,
  readFile,
  rm,
  stat,
  symlink,
  writeFile,
} from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { readText } from "./readFile";
import { writeProjectFile, writeText } from "./writeFile";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "vantre-write-"));
});
afterEach(() => rm(folder, { recursive: true, maxRetries: 10 }));

it("keeps links, names and permissions, and leaves nothing behind", async () => {
  const [script, alias, twin] = ["script", "alias", "twin"].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ];
  await writeFile(script, "old");
  await chmod(script, 0o775);
  await symlink("script", alias);
  await writeProjectFile(alias, "new");
  expect((await lstat(alias)).isSymbolicLink()).toBe(true);
  expect((await stat(script)).mode & 0o777).toBe(0o775);
  // With a second hard link, the file must be overwritten in place. Replacing it would leave "new"
  // in `twin`.
  await link(script, twin);
  await writeProjectFile(script, "newer");
  expect(await readFile(twin, "utf8")).toBe("newer");
  expect(await readdir(folder)).toEqual(["alias", "script", "twin"]);
});

it("makes missing folders, writes in order, and deletes with null", async () => {
  const path = join(folder, "a/b/c.txt");
  // None of these calls waits for another. The file's queue runs them in the order of the calls,
  // so "19" is written last.
  await Promise.all(Array.from({ length: 20 }, (_, count) => writeProjectFile(path, String(count))));
  expect(await readFile(path, "utf8")).toBe("19");
  await writeProjectFile(path, null);
  // The file is already gone, and deleting it again must not fail.
  await writeProjectFile(path, null);
  expect(await readdir(join(folder, "a/b"))).toEqual([]);
});

it("keeps a text in Windows-1252 until it has a character that this lacks", async () => {
  const path = join(folder, "old.csv");
  await writeFile(path, Buffer.from("M\xfcller 5 \x80", "latin1"));
  expect(await readText(path)).toBe("Müller 5 €");
  await writeText(path, "Müller – 6 €", "Müller 5 €");
  expect(await readFile(path, "latin1")).toBe("M\xfcller \x96 6 \x80");
  // The file now has "Müller – 6 €", so this `before` is outdated and the check throws before
  // anything is written.
  await expect(writeText(path, "x", "Müller 5 €")).rejects.toThrow("changed meanwhile");
  // Windows-1252 lacks "Ł", so the file becomes UTF-8, and as a .csv it gets a byte order mark.
  // The .sh file below gets none.
  await writeText(path, "Müller, Łukasz");
  expect(await readFile(path, "utf8")).toBe("\uFEFFMüller, Łukasz");
  const script = join(folder, "old.sh");
  await writeFile(script, Buffer.from("#!/bin/bash\n# Gr\xfc\xdfe", "latin1"));
  await writeText(script, "#!/bin/bash\n# Grüße →");
  expect(await readFile(script, "utf8")).toBe("#!/bin/bash\n# Grüße →");
});

it("keeps a text in UTF-16, as PowerShell writes it", async () => {
  const path = join(folder, "out.txt");
  await writeFile(path, "\uFEFFpassed ✓\r\n", "utf16le");
  expect(await readText(path)).toBe("\uFEFFpassed ✓\r\n");
  // The new text comes without the mark, which is added again because the old file begins with
  // one.
  await writeText(path, "Łukasz\r\n", "\uFEFFpassed ✓\r\n");
  expect(await readFile(path, "utf16le")).toBe("\uFEFFŁukasz\r\n");
});

it("writes through a link to nothing, and refuses a folder", async () => {
  await symlink("later", join(folder, "link"));
  await writeProjectFile(join(folder, "link"), "x");
  expect(await readFile(join(folder, "later"), "utf8")).toBe("x");
  await expect(writeProjectFile(folder, "x")).rejects.toThrow("EISDIR");
});

it("loses nothing of a file when there is no room for its new content", async () => {
  const [plain, linked] = [join(folder, "plain"), join(folder, "linked")];
  for (const path of [plain, linked]) await writeFile(path, "old");
  await link(linked, join(folder, "twin"));
  const code = `
    import { writeProjectFile } from ${JSON.stringify(new URL("./writeFile.ts", import.meta.url).href)};
    for (const path of process.argv.slice(1))
      await writeProjectFile(path, "x".repeat(3_000_000)).catch(({ code }) => console.log(code));`;
  const node = [process.execPath, "--import", "tsx", "--input-type=module", "-e", code, plain, linked];
  // The limit holds only for this shell and the program it starts. 2000 blocks are about 1 or 2
  // MB, depending on the shell, so 3,000,000 bytes never fit.
  const { stdout } = spawnSync("sh", ["-c", 'ulimit -f 2000; exec "$@"', "sh", ...node], {
    encoding: "utf8",
  });
  expect(stdout).toBe("EFBIG\nEFBIG\n");
  // `plain` fails while a new file is written, `linked` while bytes are appended to it, which are
  // then cut off again. The slice keeps a failure's message short.
  for (const path of [plain, linked]) expect((await readFile(path, "utf8")).slice(0, 9)).toBe("old");
  expect(await readdir(folder)).toEqual(["linked", "plain", "twin"]);

  // A shorter text must also cut the file: without that, "o" written over "old" would leave "old".
  await writeProjectFile(linked, "o");
  expect(await readFile(join(folder, "twin"), "utf8")).toBe("o");
});
