/*
 * Checks which program is chosen for a file by its extension and the kind of click.
 */
import { expect, it } from "vitest";
import { programFor } from "./openClickedFile";

it.each([
  ["Trip.vtr", "installer", "installer", "installer"],
  ["Letter.docx", "system", "system", "system"],
  ["COSTS.XLSX", "system", "system", "system"],
  ["class.csv", "system", "system", "editor"],
  ["news.html", "browser", "browser", "editor"],
  ["photo.jpg", "system", "browser", "system"],
  ["notes.md", "editor", "editor", "editor"],
  ["Makefile", "editor", "editor", "editor"],
])("opens %s from a list, a text and a search in what it's made for", (path, ...programs) => {
  // Only `isInText` sends photo.jpg to the browser, and only `wantsText` sends class.csv to the
  // editor.
  expect([
    programFor(path),
    programFor(path, { isInText: true }),
    programFor(path, { wantsText: true }),
  ]).toEqual(programs);
});
