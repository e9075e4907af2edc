/*
 * Runs the link guard on real folders and fakes only the clock behind `performance.now()`, so that
 * the wait between two searches of a folder passes at once.
 */
import { mkdir, readdir, rm, symlink } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, expect, it, vi } from "vitest";
import { makeFolder } from "../../tests/support/vantre";
import { createLinkGuard } from "./linkGuard";

afterEach(() => void vi.useRealTimers());

it("removes a link that came into a chat while it was open, and leaves its target", async () => {
  const folder = await makeFolder();
  vi.useFakeTimers({ toFake: ["performance"] });
  const told: string[] = [];
  const links = createLinkGuard((what) => told.push(what));
  const [chat, target] = ["chat", "target"].map((name) => join(folder.path, name));
  await mkdir(join(chat, "records"), { recursive: true });
  await mkdir(join(target, "kept"), { recursive: true });
  links.clearChat(chat);
  await symlink(target, join(chat, "records", "link"));
  // The first call noted when it searched this folder, and a second one less than 5000 ms later
  // would return without looking; 10 seconds is past that.
  vi.advanceTimersByTime(10_000);

  links.clearChat(chat);
  expect(told).toEqual([expect.stringContaining(target)]);
  expect(await readdir(join(chat, "records"))).toEqual([]);
  expect(await readdir(target)).toEqual(["kept"]);
  await rm(folder.path, { recursive: true });
});
