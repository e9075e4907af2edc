/*
 * Runs the vault on real files in a temporary folder that is new for each test. The vault keeps
 * two files there: `keys` holds the encrypted secrets and `keys.key` the key that opens them.
 * Opening the same path a second time acts as a restart, so its answers must come from the disk.
 */
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { openVault } from "./openVault";

let folder: string;
let path: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "vault-"));
  path = join(folder, "keys");
});
afterEach(() => rm(folder, { recursive: true, maxRetries: 10 }));

it("keeps keys over a restart, unreadable to others and not as plain text", async () => {
  const vault = await openVault(path);
  await Promise.all(["k", "ke", "key-1"].map((key) => vault.setProviderKey("1", key)));
  await vault.setServiceKey("braveSearch", "key-2");
  await vault.setProviderKey("2", "gone");
  // A key of blanks removes the stored one, so provider 2 is missing from the result below.
  await vault.setProviderKey("2", " ");
  const again = await openVault(path);
  expect([again.providerKeys(), again.serviceKey("braveSearch")]).toEqual([{ "1": "key-1" }, "key-2"]);
  for (const name of await readdir(folder)) {
    expect((await stat(join(folder, name))).mode & 0o777).toBe(0o600);
    // As latin1, each byte becomes one character, so encrypted bytes can be searched like text.
    expect(await readFile(join(folder, name), "latin1")).not.toContain("key-");
  }
});

it("tells only of keys that changed", async () => {
  const vault = await openVault(path);
  const changed = vi.fn();
  vault.onChange(changed);
  // The first "a" is new and the second changes nothing. The empty key removes "a", and the blank
  // one finds nothing left to remove. That makes two changes.
  for (const key of ["a", "a", "", " "]) await vault.setProviderKey("1", key);
  await new Promise(setImmediate);
  expect(changed).toHaveBeenCalledTimes(2);
});

it.each(["keys", "keys.key"])("rejects with a damaged %s and leaves both files alone", async (damaged) => {
  await (await openVault(path)).setProviderKey("1", "key");
  await writeFile(join(folder, damaged), "damaged");
  const before = await readFile(path);
  // Opening doesn't reject. The vault remembers the failure and throws it at each later use, until
  // `beginAnew` succeeds.
  const vault = await openVault(path);
  expect(() => vault.providerKeys()).toThrow("The stored API keys can't be read");
  await expect(vault.setProviderKey("1", "new")).rejects.toThrow("can't be read");
  expect(await readFile(path)).toEqual(before);

  await vault.beginAnew();
  await vault.setProviderKey("1", "new");
  expect([vault.failure, (await openVault(path)).providerKeys()]).toEqual([undefined, { "1": "new" }]);
  const aside = (await readdir(folder)).find((name) => name.startsWith("keys.damaged")) as string;
  expect(await readFile(join(folder, aside))).toEqual(before);
});
