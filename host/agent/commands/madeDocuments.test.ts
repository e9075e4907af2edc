import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { openMadeDocuments } from "./madeDocuments";

let folder: string;
let documents: string;
const tellUser = vi.fn();
let time = Date.UTC(2026, 4, 1, 12);

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "documents-"));
  documents = join(folder, ".vantre", "artifacts");
  await mkdir(documents, { recursive: true });
  tellUser.mockReset();
  onTestFinished(() => rm(folder, { recursive: true }));
});

const project = () => ({ id: "project", folder });
const open = () => openMadeDocuments(folder, { all: () => [project()] }, tellUser);
async function put(name: string, text: string): Promise<void> {
  await writeFile(join(documents, name), text);
  time += 60_000;
  await utimes(join(documents, name), new Date(time), new Date(time));
}
async function run(made: Awaited<ReturnType<typeof open>>, ...texts: string[]): Promise<string> {
  const end = await made.beginCommand(project());
  for (const text of texts) await put("letter.docx", text);
  return end();
}

it("keeps what the user has corrected when a command overwrites it, also after a restart", async () => {
  const first = await open();
  expect(await run(first, "one")).toBe("");
  await put("letter.docx", "corrected");
  // This command leaves the letter alone.
  expect(await run(first)).toBe("");
  const told = await run(await open(), "two");
  const [version] = (await readdir(documents)).filter((name) => name !== "letter.docx");
  expect(version).toMatch(/^letter 2026-05-0\d \d\d\.\d\d\.00\.docx$/);
  expect(told).toContain(version);
  expect(tellUser.mock.calls).toEqual([[expect.stringContaining(version)]]);
  expect(await readFile(join(documents, version), "utf8")).toBe("corrected");
});

it("takes nothing that agents have written for the user's work", async () => {
  const made = await open();
  for (const text of ["one", "two", "three"]) expect(await run(made, text)).toBe("");
  await put("~$letter.docx", "Ada");
  await put("letter.docx", "edited by a tool");
  void made.noteWrite(join(documents, "letter.docx"));
  expect(await run(made, "four")).toBe("");
  expect((await readdir(documents)).sort()).toEqual(["letter.docx", "~$letter.docx"]);
});
