/*
 * Checks how far commonPlace climbs to find a shared folder, and which paths placeOutside reports,
 * with made-up paths and no files created.
 */
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { commonPlace, createChatPaths } from "./chatPaths";

it("names the folder that holds all places, or each of them where no folder does", () => {
  const [one, two] = [join("/work", "one", "a"), join("/work", "two")];
  // The search starts at /work/one/a and climbs past /work/one to /work, the first folder that
  // also holds /work/two.
  expect(commonPlace([one, two])).toBe(join("/work"));
  expect(commonPlace([one])).toBe(one);
  expect(commonPlace(["C:\\one", "D:\\two"])).toBe("C:\\one, D:\\two");
});

it.each([
  ["lib/a.ts", false],
  [".vantre/memory/memory.md", false],
  [".vantre/chats/chat-1/tool-output/long.txt", false],
  [".vantre/chats/chat-1/history.jsonl", true],
  [".vantre/chats/index.jsonl", true],
  ["../other/a.ts", true],
])(
  "tells whether %s lies outside the project, as what was said in its chats does",
  async (path, isOutside) => {
    const project = join(tmpdir(), "no-such-folder", "app");
    const place = { isProjectThere: () => true, toolOutput: () => "" };
    // The project is an allowed folder too, yet history.jsonl still counts as outside, since
    // placeOutside tests for chat records first.
    const paths = createChatPaths(project, place, async () => [project]);
    expect((await paths.placeOutside(join(project, path))) !== null).toBe(isOutside);
  },
);
