/*
 * Runs real shell commands in a temporary folder, feeds their output to `collectOutput` and
 * compares the returned text, the text passed on live and the file on disk. Commands go through
 * `collect`; the last test passes in streams of its own. The shells have to stop before the folder
 * is removed.
 */
import { mkdtemp, readFile, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { afterAll, beforeAll, expect, it } from "vitest";
import { collectOutput } from "./collectOutput";
import { createShells } from "./shells";

const shells = createShells();
let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "output-"));
});
afterAll(async () => {
  await shells.stopAll();
  await rm(folder, { recursive: true });
});

/**
 * The folder `deep` is not created beforehand, so long output reaches the default file only if
 * `collectOutput` makes the folder itself.
 */
async function collect(text: string, file = join(folder, "deep", "output.txt"), mostStored?: number) {
  const command = shells.run({ text, cwd: folder });
  let live = 0;
  const finish = collectOutput(
    command,
    () => file,
    (piece) => {
      live += piece.length;
    },
    mostStored,
  );
  await command.ended;
  return { ...(await finish()), live };
}

// `live` counts characters, not bytes: "grün" gives 4 although it has 5 bytes, and "bad\n" gives 4
// more.
it("keeps short output whole and apart", async () => {
  expect(await collect("printf 'gr\\303\\274n'; echo bad >&2")).toEqual({
    stdout: "grün",
    stderr: "bad\n",
    live: 8,
  });
});

it("keeps of a progress bar what stands there in the end", async () => {
  const { stdout, stderr } = await collect(
    "printf 'a\\rb\\r\\n'; printf 'Get\\r\\n 10%%\\r100%%\\nDone\\n' >&2",
  );
  // In ` 10%\r100%` the text after the last `\r` stays. The `\r` that ends `Get\r\n` overwrites
  // nothing, so that line is kept whole.
  expect([stdout, stderr]).toEqual(["a\rb\r\n", "Get\r\n100%\nDone\n"]);
});

it("streams long output to a file and keeps its begin and end", async () => {
  const output = await collect("seq 1 2000000; echo last >&2");
  expect(output.stdout.length).toBeLessThan(10_000);
  expect(output.stdout).toMatch(/^1\n2\n.*characters left out.*\n2000000\n$/s);
  expect(output).toMatchObject({ stderr: "last\n", outputLineCount: 2000001, live: 14888896 + 5 });
  expect((await stat(output.outputFile as string)).size).toBe(14888896 + 5);
  expect((await readFile(output.outputFile as string, "utf8")).endsWith("2000000\nlast\n")).toBe(true);
});

it("stores no more than there is room for, and still knows the end", async () => {
  const output = await collect("seq 1 2000000", join(folder, "cut.txt"), 1_000_000);
  expect(output).toMatchObject({ isFileCut: true, outputLineCount: 2000000 });
  expect(output.stdout).toMatch(/\n2000000\n$/);
  const { size } = await stat(output.outputFile as string);
  // A chunk that would pass the limit is not written at all, so the file ends with an earlier
  // chunk, somewhat below 1,000,000 bytes.
  expect(size).toBeLessThanOrEqual(1_000_000);
  expect(size).toBeGreaterThan(500_000);
});

// The first path can't be opened because `/dev/null` is no folder; the second opens, but writes to
// it fail.
it.each(["/dev/null/output.txt", "/dev/full"])(
  "tells what it left out when %s takes nothing",
  async (file) => {
    const { stdout, outputFile } = await collect("seq 1 20000", file);
    expect(stdout).toMatch(/^1\n2\n.*characters left out.*\n20000\n$/s);
    expect(outputFile).toBeUndefined();
  },
);

it("names no file whose disk was full only at the end", async () => {
  const stdout = Readable.from([Buffer.alloc(40_000, "line\n")]);
  const finish = collectOutput(
    { stdout, stderr: Readable.from([]) },
    () => "/dev/full",
    () => {},
  );
  expect(await finish()).not.toHaveProperty("outputFile");
});
