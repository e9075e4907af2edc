/*
 * Pins down two naming rules: which number the title of a fork gets, and which part of a path
 * tells projects of one name apart.
 */
import { expect, it } from "vitest";
import { projectNameQualifiers } from "./pages/projects/projectNameQualifiers";
import { makeForkTitle } from "./store/forkTitle";

// The lowest free number wins, so forks 1 and 3 leave 2. Without a space before "fork", a title
// doesn't count as a fork.
it.each([
  ["Plan", ["Plan fork 1", "plan FORK 3 ", "Other fork 2"], "Plan fork 2"],
  ["Plan fork 2", ["Plan fork 1", "Plan fork 2"], "Plan fork 3"],
  ["Planfork 1", ["Plan fork 1"], "Planfork 1 fork 1"],
])("numbers a fork of %s", (source, titles, title) => expect(makeForkTitle(source, titles)).toBe(title));

// Paths that differ only in case get no labels.
it.each([
  [
    ["/a/x/Notes", "/b/x/Notes"],
    ["a/x", "b/x"],
  ],
  [
    ["/a/Notes", "/b/Notes"],
    ["a", "b"],
  ],
  [
    ["/a/one", "/a/two"],
    ["one", "two"],
  ],
  [["/a/Notes", "/A/Notes"], []],
])("tells projects of one name apart: %j", (paths, labels) =>
  expect([...projectNameQualifiers(paths.map((path) => ({ name: "Notes", path }))).values()]).toEqual(labels),
);
