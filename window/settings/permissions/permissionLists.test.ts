/*
 * Checks the two list helpers with plain values: how a typed directory joins a list, and how a
 * list is ordered.
 */
import { expect, test } from "vitest";
import { addDirectory, sortPermissionEntries } from "./permissionLists";

// Each row holds the typed text, the existing directories and the expected result.
// "/home/u/project" beside "/home/u/proj" shows that covering goes by whole path segments and not
// by a string prefix.
test.each([
  ["src/lib", [], { problem: "notAbsolute" }],
  ["C:\\work\\", ["C:/work/a"], { directory: "C:/work", directories: ["C:/work"] }],
  [" ~/tools/// ", [], { directory: "~/tools", directories: ["~/tools"] }],
  ["/home/u/proj/src/", ["/home/u/proj"], { problem: "covered", by: "/home/u/proj" }],
  ["/data/a", ["/"], { problem: "covered", by: "/" }],
  [
    "/home/u/project",
    ["/home/u/proj"],
    { directory: "/home/u/project", directories: ["/home/u/proj", "/home/u/project"] },
  ],
  ["/data", ["/data/a", "/home/u", "/data/b"], { directory: "/data", directories: ["/home/u", "/data"] }],
])("allowing %s beside %j", (typed, directories, result) => {
  expect(addDirectory(typed, directories)).toEqual(result);
});

test("lists show by name or by the order of granting, and stay as they are", () => {
  const granted = ["b", "c", "a"];
  expect(sortPermissionEntries(granted, "alpha-desc")).toEqual(["c", "b", "a"]);
  expect(sortPermissionEntries(granted, "date-desc")).toEqual(["a", "c", "b"]);
  // Sorting and reversing work in place on an array, so this fails if the helper stops copying its
  // input.
  expect(granted).toEqual(["b", "c", "a"]);
});
