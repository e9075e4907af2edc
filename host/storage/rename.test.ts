/*
 * On Windows, this checks that `replaceFile` outlasts a handle that is open on the target for 300
 * ms, which is opened here with the default flags, for reading only.
 */
import { open, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { makeFolder } from "../../tests/support/vantre";
import { replaceFile } from "./replaceFile";

it.runIf(process.platform === "win32")("waits while another program has the file open", async () => {
  const folder = await makeFolder();
  onTestFinished(folder.remove);
  const path = join(folder.path, "settings.json");
  await writeFile(path, "old");
  const scanner = await open(path);
  setTimeout(() => scanner.close(), 300);
  await replaceFile(path, "new");
  expect(await readFile(path, "utf8")).toBe("new");
});
