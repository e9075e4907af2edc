import { expect, it } from "vitest";
import { groupFiles } from "./groupFiles";

it("skips a lone folder, and splits a large flat one by who uses whom", () => {
  const files = Array.from({ length: 50 }, (_, at) => `src/all/f${at}.ts`);
  // Files with an even number use the first file, and all others use the second.
  const edges = Int32Array.from(files.flatMap((_, at) => (at > 1 ? [at, at % 2, 0, 1] : [])));
  const { groups } = groupFiles({ files, edges });
  expect(groups.map(({ id, files }) => [id, files.length, new Set(files.map((at) => at % 2)).size])).toEqual([
    ["group:src/all:src/all/f0.ts", 25, 1],
    ["group:src/all:src/all/f1.ts", 25, 1],
  ]);
});
