/*
 * Checks when the agent's stated purpose is shown in place of the code of an edit or a command.
 * Undefined means that the code itself must be shown.
 */
import { expect, it } from "vitest";
import type { PermissionInfo } from "../../../contract";
import { purposeOf } from "./purposeOf";

const script = ".vantre/artifacts/.temp/letter.py";
const run = (fullCommand: string, more = {}): PermissionInfo => ({ type: "bash", fullCommand, ...more });
const write = (filepath: string, more = {}): PermissionInfo => ({
  type: "file_editing",
  filepath,
  action: "create",
  editWhat: "A letter",
  ...more,
});

// A command is folded only if it does nothing but run one working script: a second command, a
// redirection, a wildcard, a further argument or a path with `..` each unfold it.
it.each([
  [write(`/p/${script}`), "A letter"],
  [write(`/p/${script}`, { editWhat: undefined }), ""],
  [write("/p/letter.py"), undefined],
  [write(`/p/${script}`, { isExternal: true }), undefined],
  [run(`python3 ${script}`), "Make it"],
  [run(`python3 "/Vantre Studio/${script}"`), "Make it"],
  [run(`node '/Vantre Studio/${script}'`), "Make it"],
  [run(`python3 /Vantre\\ Studio/${script}`), "Make it"],
  [run(`python3 ${script}; rm x`), undefined],
  [run(`python3 ${script} > x`), undefined],
  [run("python3 .vantre/artifacts/.temp/*.py"), undefined],
  [run(`python3 "${script}" "x"`), undefined],
  [run("python3 .vantre/artifacts/.temp/../../../x.py"), undefined],
  [run("python3 x.py"), undefined],
  [run(`python3 ${script}`, { dangerous: true }), undefined],
])("folds the code of %j", (info, purpose) => {
  expect(purposeOf(info, { description: "Make it" }, false)).toBe(purpose);
});

// Neither path is a working file, so the studio flag alone folds the page.
it("shows the text of a document in the studio, and folds the source of a page", () => {
  const files = ["/p/list.html", "/p/list.md"].map((path) => write(path));
  expect(files.map((info) => purposeOf(info, {}, true))).toEqual(["A letter", undefined]);
});
