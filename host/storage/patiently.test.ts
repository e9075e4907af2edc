import { open, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { makeFolder } from "../../tests/support/vantre";
import { writeProjectFile } from "../disk/writeFile";
import { replaceFile } from "./replaceFile";

/** A flag of `open` on Windows: no other program can open the file meanwhile. */
const ALONE = 0x10000000;

it.runIf(process.platform === "win32").each([
  ["settings.json", replaceFile],
  ["code.js", writeProjectFile],
])("waits while another program has %s open", async (name, write) => {
  const folder = await makeFolder();
  onTestFinished(folder.remove);
  const path = join(folder.path, name);
  await writeFile(path, "old");
  const scanner = await open(path, ALONE);
  setTimeout(() => scanner.close(), 300);
  await write(path, "new");
  expect(await readFile(path, "utf8")).toBe("new");
});
