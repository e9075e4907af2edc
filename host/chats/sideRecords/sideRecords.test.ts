/*
 * Checks SideRecords against real files in one temporary folder that its tests share: values
 * survive a round trip, calls on one path run in turn, and a failed read changes nothing.
 */
import { mkdtemp, readdir, readlink, rm, symlink } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { SideRecords } from "./sideRecords";

let folder: string;
const records = new SideRecords();
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "records-"));
});
afterAll(() => rm(folder, { recursive: true, maxRetries: 10, force: true }));

it.each<[string, unknown]>([
  [
    "a record with its fields in order",
    { b: { text: 'a,\n"b",' }, a: new Date(5), $is: [1], c: null, d: "," },
  ],
  ["a record with one field", { only: [1, 2] }],
  ["an empty record", {}],
  ["a list", ["x", { y: 1 }]],
  ["a bare text", "a plan"],
])("gives back %s", async (name, value) => {
  const path = join(folder, "deep", `${name}.json`);
  await records.write(path, value);
  // A new instance has no queue or other state in common with the writer, so the value can only
  // come from the disk.
  const read = await new SideRecords().read(path);
  expect(read).toStrictEqual(value);
  // `toStrictEqual` ignores the order of keys; comparing the texts also proves that the fields
  // kept theirs.
  expect(JSON.stringify(read)).toBe(JSON.stringify(value));
});

it("does in order what is asked without waiting", async () => {
  const path = join(folder, "order.json");
  // Each call joins the path's queue as it is made, so the first read finds no file and the merge
  // sees `a`.
  const answers = await Promise.all([
    records.read(path),
    records.write(path, { a: 1 }),
    records.merge(path, { b: 2 }),
    records.read(path),
    records.write(path, null),
    records.read(path),
  ]);
  expect(answers).toEqual([null, true, true, { a: 1, b: 2 }, true, null]);
  expect(await readdir(folder)).not.toContain("order.json");
});

it("leaves a record alone that can't be read at the moment", async () => {
  const path = join(folder, "unreadable.json");
  // A link to itself makes reading fail with an error other than a missing file, so `merge` must
  // reject before it stores anything.
  await symlink(path, path);
  await expect(records.merge(path, { a: 1 })).rejects.toThrow("ELOOP");
  expect(await readlink(path)).toBe(path);
});
