import fs from "node:fs";
import { mkdir, rm, symlink } from "node:fs/promises";
import { syncBuiltinESMExports } from "node:module";
import { join } from "node:path";
import { afterEach, expect, it, vi } from "vitest";
import { makeFolder } from "../../tests/support/vantre";
import { createLinkGuard } from "./linkGuard";

const { lstatSync } = fs;
function look(lstat: unknown) {
  Object.assign(fs, { lstatSync: lstat });
  syncBuiltinESMExports();
}
afterEach(() => {
  vi.useRealTimers();
  look(lstatSync);
});

it("lets a reply go on whose disk falls silent, and looks again when it's back", async () => {
  const folder = await makeFolder();
  vi.useFakeTimers({ toFake: ["performance"] });
  const removed: string[] = [];
  const links = createLinkGuard((what) => removed.push(what));
  const [open, unknown] = ["open", "unknown"].map((name) => join(folder.path, name));
  await mkdir(open);
  links.clearChat(open);
  vi.advanceTimersByTime(10_000);

  look(() => {
    throw Object.assign(new Error("silent"), { code: "ETIMEDOUT" });
  });
  links.clearChat(open);
  expect(() => links.clearChat(unknown)).toThrow("silent");

  look(lstatSync);
  await symlink(folder.path, join(open, "link"));
  links.clearChat(open);
  expect(removed).toHaveLength(1);
  await rm(folder.path, { recursive: true });
});
