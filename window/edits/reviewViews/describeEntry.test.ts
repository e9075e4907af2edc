/*
 * Checks the short name and the title of moved files, including one that was deleted after the
 * move.
 */
import { expect, it } from "vitest";
import type { ReviewSnapshotEntry } from "../../../contract";
import { nameOf, titleOf } from "./describeEntry";

it.each([
  { what: "renamed", to: "/p/lib/b.js", text: "1", name: "b.js", title: "a.js →\nb.js" },
  { what: "moved into a new folder", to: "/p/lib/x/a.js", text: "1", name: "a.js", title: "a.js →\nx/a.js" },
  { what: "moved", to: "/p/a.js", text: "1", name: "a.js", title: "lib/a.js →\na.js" },
  { what: "renamed and then deleted", to: "/p/lib/b.js", text: null, name: "a.js", title: "lib/a.js" },
])("calls a file that was $what by a name that the user knows", ({ to, text, name, title }) => {
  // All cases start from `/p/lib/a.js`. After a rename to `b.js` the paths share `lib/`, which the
  // title drops; after a move to `/p/a.js` they share no folder, so `lib/a.js` stays whole.
  const moved = { from: "/p/lib/a.js", to };
  const entry = { filePath: to, moved, currentContent: text } as ReviewSnapshotEntry;
  expect([nameOf(entry), titleOf(entry, "/p")]).toEqual([name, title]);
});
