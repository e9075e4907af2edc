/*
 * Checks which paths openFile and openPath hand on to openWithSystem. That function is mocked, so
 * no real program starts, and its calls are cleared before each test because the tests read them
 * by position.
 */
import { chmod, mkdir, readFile, stat, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { makeFolder } from "../../tests/support/vantre";
import { openFile, openPath } from "./fileManager";
import { openWithSystem } from "./openWithSystem";

vi.mock("./openWithSystem", () => ({ openWithSystem: vi.fn(async () => {}) }));
beforeEach(() => vi.mocked(openWithSystem).mockClear());

it.runIf(process.platform === "linux")("shows what would run in its folder, and opens the rest", async () => {
  const folder = await makeFolder();
  onTestFinished(folder.remove);
  const at = (name: string) => join(folder.path, name);
  const programs = ["invoice.pdf.desktop", "Setup.EXE", ".desktop", "a.bat. ", "tool.deb"];
  for (const name of ["a.pdf", ...programs, "tool"]) await writeFile(at(name), "");
  await chmod(at("tool"), 0o755);
  // Despite this mark, a.pdf is opened, since the mark only counts for names without an extension,
  // such as "tool".
  await chmod(at("a.pdf"), 0o755);
  // The link is judged by its target, so report.pdf counts as a program.
  await symlink(at("Setup.EXE"), at("report.pdf"));
  await mkdir(at("docs"));
  const names = ["a.pdf", "docs", ...programs, "tool", "report.pdf"];
  for (const name of names) await openFile(at(name));
  // The 2 stands for "tool" and "report.pdf". With the five programs, that makes seven calls with
  // the containing folder.
  expect(vi.mocked(openWithSystem).mock.calls.flat()).toEqual([
    at("a.pdf"),
    at("docs"),
    ...Array(programs.length + 2).fill(folder.path),
  ]);
});

it("opens a read-only copy of an attached file, and what an agent copies stays writable", async () => {
  const folder = await makeFolder();
  const media = join(folder.path, ".vantre/chats/chat-1/media");
  await mkdir(media, { recursive: true });
  const [copy, own] = [join(media, "Marks.xlsx"), join(folder.path, "Marks.xlsx")];
  // In the third round, the read-only copy already exists. Copying fails, which is ignored, and
  // the same path is opened again.
  for (const path of [copy, own, copy]) {
    await writeFile(path, "1.0");
    expect(await openPath(path)).toEqual({ ok: true });
  }
  const [[opened], [openedOwn], [again]] = vi.mocked(openWithSystem).mock.calls;
  expect([openedOwn, again]).toEqual([own, opened]);
  expect(await readFile(opened, "utf8")).toBe("1.0");
  const isWritable = async (path: string) => ((await stat(path)).mode & 0o200) !== 0;
  expect([await isWritable(opened), await isWritable(copy), await isWritable(own)]).toEqual([
    false,
    true,
    true,
  ]);
  // Removing the folder must also work with the read-only copy in it.
  await folder.remove();
  await expect(stat(media)).rejects.toThrow("ENOENT");
});
