/*
 * On Windows, each test holds a file open through a second handle, starts the operation under
 * test, and expects it to succeed once a timer has closed that handle.
 */
import { open, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { makeFolder } from "../../tests/support/vantre";
import { writeProjectFile } from "../disk/writeFile";
import { openVault } from "../settings/openVault";
import { removeFile } from "./removeFile";
import { replaceFile } from "./replaceFile";

/** A flag of `open` on Windows: no other program can open the file meanwhile. */
const ALONE = 0x10000000;

it.runIf(process.platform === "win32")("waits for the stored keys too", async () => {
  const folder = await makeFolder();
  onTestFinished(folder.remove);
  const path = join(folder.path, "keys");
  await (await openVault(path)).setProviderKey("1", "key");
  const scanner = await open(path, ALONE);
  // The 300 ms are well below the 4000 ms for which `patiently` tries again, so the file becomes
  // free in time.
  setTimeout(() => scanner.close(), 300);
  expect((await openVault(path)).providerKeys()).toEqual({ "1": "key" });
});

// The last entry is what the file holds afterwards, with null for a file that is gone.
// `removeFile` takes only the path and ignores the "new" it's also given.
it.runIf(process.platform === "win32").each([
  ["settings.json", replaceFile, "new"],
  ["code.js", writeProjectFile, "new"],
  ["draft.json", removeFile, null],
])("waits while another program has %s open", async (name, change, left) => {
  const folder = await makeFolder();
  onTestFinished(folder.remove);
  const path = join(folder.path, name);
  await writeFile(path, "old");
  const scanner = await open(path, ALONE);
  setTimeout(() => scanner.close(), 300);
  await change(path, "new");
  expect(await readFile(path, "utf8").catch(() => null)).toBe(left);
});
