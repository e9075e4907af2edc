/*
 * Checks how link targets are sorted into pages, external links and unsafe ones.
 */
import { expect, test } from "vitest";
import { readDocsLink } from "./readDocsLink";

// Spaces, a leading ./, a query and a fragment are stripped from page names, while a folder in the
// path makes the link external.
test.each([
  ["models.md", { kind: "page", name: "models.md" }],
  [" ./models.md#keys ", { kind: "page", name: "models.md" }],
  ["models.md?from=index", { kind: "page", name: "models.md" }],
  ["more/models.md", { kind: "external", href: "more/models.md" }],
  ["../models.md", { kind: "external", href: "../models.md" }],
  ["models.txt", { kind: "external", href: "models.txt" }],
  ["mailto:a@b.c", { kind: "external", href: "mailto:a@b.c" }],
  ["", { kind: "external", href: "" }],
  ["JavaScript:alert(1)", { kind: "unsafe" }],
  ["data:text/html,hi", { kind: "unsafe" }],
])("%s", (target, link) => {
  expect(readDocsLink(target)).toEqual(link);
});
