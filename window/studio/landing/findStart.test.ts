// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { formatAgeShort, pathFolderName, shortenHomePath } from "../pathTexts";
import { findStart } from "./findStart";

const recent = (path: string, lastOpened: number) => ({ path, lastOpened });
/**
 * Out of order on purpose, to show the sorting. The last two must be dropped: one has no time, and
 * the empty path would otherwise come first with its 4.
 */
const stored = [recent("/old", 1), recent("/new", 3), recent("/mid", 2), { path: "/broken" }, recent("", 4)];

interface Given {
  isFirst?: boolean;
  missing?: string[];
  recents?: unknown;
}

async function start({ isFirst = true, missing = [], recents = stored }: Given, mayResume = true) {
  const host = createFakeTransport();
  host.answer("is-first-window", () => isFirst);
  host.answer("store:get", () => recents);
  // `/mid` stands for a folder that can't be examined. It stays in the list, but isn't resumed
  // even as the only entry.
  host.answer("directory-exists", (path: string) => {
    if (path === "/mid") throw new Error("EIO");
    return !missing.includes(path);
  });
  // Has to come before `findStart`, which reaches the host through `window`.
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  const found = await findStart(mayResume);
  // A string means that a project is resumed, an array that the user is asked.
  return found.resume ?? found.recents.map(({ path }) => path);
}

// If `/new` is missing, `/mid` isn't resumed in its place. Of 25 folders, the newest 20 are
// offered.
test("a window opens the last project again, or offers those that are still there", async () => {
  expect(await start({})).toBe("/new");
  expect(await start({}, false)).toEqual(["/new", "/mid", "/old"]);
  expect(await start({ isFirst: false })).toEqual(["/new", "/mid", "/old"]);
  expect(await start({ missing: ["/new"] })).toEqual(["/mid", "/old"]);
  expect(await start({ recents: [recent("/mid", 1)] })).toEqual(["/mid"]);
  expect(await start({ recents: "damaged" })).toEqual([]);
  const many = Array.from({ length: 25 }, (_, index) => recent(`/${index}`, index + 1));
  expect(await start({ recents: many }, false)).toHaveLength(20);
});

test("tells a project's place and age briefly", () => {
  expect(["/home/ada/notes", "C:\\Users\\ada\\notes", "/srv/home/x"].map(shortenHomePath)).toEqual([
    "~/notes",
    "~\\notes",
    "/srv/home/x",
  ]);
  expect(["/home/ada/notes/", "C:\\a\\b", "/"].map(pathFolderName)).toEqual(["notes", "b", "/"]);
  // Counts back from a fixed time, so the real clock doesn't matter. 0 minutes already reads as
  // "1m", and 1440 minutes are 24 hours, hence "1d".
  const minutes = (count: number) => formatAgeShort(1e12 - count * 60_000, 1e12);
  expect([0, 59, 60, 1440].map(minutes)).toEqual(["1m", "59m", "1h", "1d"]);
});
