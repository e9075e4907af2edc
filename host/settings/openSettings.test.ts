/*
 * Runs `openSettings` on a real file in a temporary folder that is made anew for each test. The
 * tests write through one opened instance and then check the disk, either by reading the files or
 * by opening the same path again, as a restart would. `path` and `folder` are set before each
 * test, so `open` has to be called inside one.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { openSettings } from "./openSettings";

let folder: string;
let path: string;
/**
 * One mock serves all the tests and isn't reset here, so its calls add up. The test of the damaged
 * file expects exactly one call, which a report in an earlier test would upset.
 */
const damage = vi.fn();
const open = () => openSettings(path, damage);

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "settings-"));
  path = join(folder, "settings.json");
});
afterEach(() => rm(folder, { recursive: true, maxRetries: 10 }));

it("keeps what was set, in the order of the calls, and tells of each write", async () => {
  const settings = await open();
  const changes: unknown[] = [];
  settings.onChange((change) => changes.push(change));
  // No call waits for the one before. JSON drops `a`, and an integer-like key such as `1` comes
  // first in an object, so each stored value is `1` and then `z`.
  const writes = [1, 2, 3].map((n) => settings.set("uiState", { z: n, a: undefined, 1: "x" }));
  writes.push(settings.set("diffConfig", {}), settings.delete("diffConfig"));
  await Promise.all(writes);
  expect((await open()).getAll()).toEqual({ uiState: { 1: "x", z: 3 } });
  await new Promise(setImmediate);
  // Comparing text also checks the order of the keys, which `toEqual` ignores. The deletion is the
  // last entry: its `value` is undefined, so JSON leaves it out.
  expect(JSON.stringify(changes)).toBe(
    '[{"key":"uiState","value":{"1":"x","z":1}},{"key":"uiState","value":{"1":"x","z":2}},{"key":"uiState","value":{"1":"x","z":3}},{"key":"diffConfig","value":{}},{"key":"diffConfig"}]',
  );
});

it("moves a damaged file aside and starts afresh", async () => {
  await writeFile(path, '{"preferences": {"theme"');
  const settings = await open();
  expect(damage).toHaveBeenCalledOnce();
  await settings.set("preferences", { theme: "light" });
  const aside = (await readdir(folder)).find((name) => name.includes("damaged")) as string;
  expect(await readFile(join(folder, aside), "utf8")).toBe('{"preferences": {"theme"');
});

it("shows the two switches of start and end among the preferences, whatever is stored there", async () => {
  const settings = await open();
  expect(settings.get("preferences")).toBeUndefined();
  await settings.setAppBehavior({ startOnBoot: true });
  await settings.set("preferences", { startOnBoot: false, theme: "light" });
  const shown = { startOnBoot: true, theme: "light" };
  // The stored preferences say false, but the switch set through `setAppBehavior` is laid over
  // them. Its own key, `appBehavior`, doesn't show up in `getAll`.
  expect([settings.get("preferences"), (await open()).getAll()]).toEqual([shown, { preferences: shown }]);
  // `minimizeToTray` was never set here, so its true is the default.
  expect(settings.appBehavior()).toEqual({ startOnBoot: true, minimizeToTray: true });
});

it("never writes an API key that comes with a provider or a preset", async () => {
  const settings = await open();
  await settings.set("customProviders", [{ id: "a", apiKey: "secret", models: [{ apiKey: "secret" }] }]);
  await settings.set("selectedModelPreset", { providerId: "a", apiKey: "secret" });
  expect(await readFile(path, "utf8")).not.toContain("secret");
});

it("rejects a write that fails and goes on with the next", async () => {
  const settings = await open();
  await rm(folder, { recursive: true });
  await expect(settings.set("a", 1)).rejects.toThrow("ENOENT");
  await mkdir(folder);
  await settings.set("b", 2);
  // The failed write left `a` in memory, so the next successful write stores it together with `b`.
  expect((await open()).getAll()).toEqual({ a: 1, b: 2 });
});
