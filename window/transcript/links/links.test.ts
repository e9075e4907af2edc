/*
 * Checks which target a link becomes, first without a folder, as `NOWHERE` has none, and then
 * inside a shown file, where a relative name can mean another file. The last table tests the
 * reading of paths and lines alone. `classifyMarkdownLink` gets its platform in each call, so the
 * results don't depend on the computer that runs them.
 */
import { expect, it } from "vitest";
import { classifyMarkdownLink, linkTargetUrl } from "./classifyMarkdownLink";
import { parseInlineFileReference } from "./inlineFileReference";
import { NOWHERE } from "./textPlace";

// A missing scheme is filled in, but one that is there keeps its capitals. Paths lose their
// encoding and backslashes, and a relative one stays relative.
it.each([
  ["example.com/docs", "https://example.com/docs"],
  ["localhost:3000", "http://localhost:3000"],
  ["HTTPS://example.com", "HTTPS://example.com"],
  ["./shots/a b.png", "vantre-file://local/./shots/a b.png"],
  ["C:\\shots\\a.png", "vantre-file://local/C:/shots/a.png"],
  ["file:///home/me/a%20b.pdf", "vantre-file://local/home/me/a b.pdf"],
])("opens %s in a browser tab", (href, url) => {
  expect(linkTargetUrl(classifyMarkdownLink(href, NOWHERE, "linux"))).toBe(url);
});

// On "win32", "/C:/src/a.ts" loses its first slash, while "/src/a.ts" has no drive and keeps it. A
// range gives its first line.
it.each([
  ["/src/a.ts", "/src/a.ts"],
  ["~", "~"],
  ["vantre-file://LOCAL/src/a%20b.ts", "/src/a b.ts"],
  ["file:///C:/src/a.ts", "C:/src/a.ts"],
  ["file:///src/a%20b.ts#L12-L20", "/src/a b.ts", 12],
  ["file:///src/a.ts:12", "/src/a.ts", 12],
])("opens %s in the editor", (href, filePath, line?: number) => {
  expect(classifyMarkdownLink(href, NOWHERE, "win32")).toEqual({
    kind: "editor-file",
    filePath,
    ...(line && { line }),
  });
});

// `classifyMarkdownLink` itself refuses foreign "vantre-file" hosts and schemes with "//". Reasons
// for forms such as "mailto:" come from `classifyAddressInput`. Capitals and outer spaces make no
// difference.
it.each([
  ["  ", "empty"],
  ["javascript:alert(1)", "scheme_not_allowed: javascript"],
  [" JavaScript://%0aalert(1)", "scheme_not_allowed: javascript"],
  ["data:text/html,<script>", "scheme_not_allowed: data"],
  ["mailto:a@example.com", "scheme_not_allowed: mailto"],
  ["ftp://example.com", "scheme_not_allowed: ftp"],
  ["vantre-file://elsewhere/etc/passwd", "vantre_file_non_local_authority"],
  ["vantre-file://localhost/etc/passwd", "vantre_file_non_local_authority"],
  ["//", "empty_authority"],
  ["word", "search_not_url"],
])("blocks %j", (href, reason) => {
  expect(classifyMarkdownLink(href, NOWHERE, "linux")).toEqual({ kind: "blocked", reason });
});

// The folder of the shown file comes before the project's root. A path with "./" or "../" has one
// meaning only, and one that starts with "/" is tried as it stands before it's tried below the
// root.
it.each([
  ["README.md", ["/p/docs/README.md", "/p/README.md"]],
  ["../package.json", ["/p/package.json"]],
  ["coverage/index.json", ["/p/docs/coverage/index.json", "/p/coverage/index.json"]],
  ["./other%20one.md?raw#%C3%BCber-uns", ["/p/docs/other one.md"], { part: "über-uns" }],
  ["/src/app.ts#L12", ["/src/app.ts", "/p/src/app.ts"], { line: 12 }],
  ["src/app.ts:12", ["/p/docs/src/app.ts", "/p/src/app.ts"], { line: 12 }],
  ["Makefile", ["/p/docs/Makefile", "/p/Makefile"]],
])("takes %s in a file for another file", (href, paths, placeInFile?: object) => {
  const target = classifyMarkdownLink(href, { root: "/p", folder: "/p/docs" }, "linux");
  const [filePath, ...otherPaths] = paths;
  expect(target).toEqual({
    kind: "editor-file",
    filePath,
    ...(otherPaths.length > 0 && { otherPaths }),
    ...placeInFile,
  });
});

it.each([
  "example.com/a.html",
  "www.readme.md",
  "bbc.co.uk",
  "localhost:3000/x",
  "//a.md",
  "https://readme.md",
])("takes %s in a file for a web page", (href) =>
  expect(classifyMarkdownLink(href, { root: "/p", folder: "/p" }, "linux").kind).toBe("web"),
);

// Columns are read but not returned. Doubled slashes are joined except at the start of a network
// path, and the host "localhost" is dropped.
it.each([
  ["docs/guide.md:42", "docs/guide.md", 42],
  ["guide.md:12:5", "guide.md", 12],
  ["guide.md:L12-20", "guide.md", 12],
  ["guide.md#L12C3-L20", "guide.md", 12],
  ["guide.md(12,5)", "guide.md", 12],
  ["guide.md:0", "guide.md:0", undefined],
  ["a\\\\b//c.ts", "a/b/c.ts", undefined],
  ["//server/share/a.ts", "//server/share/a.ts", undefined],
  ["file://localhost/C:/a%20b.ts#L3", "C:/a b.ts", 3],
])("reads the file and line of %s", (text, normalizedPath, lineNumber) => {
  expect(parseInlineFileReference(text)).toMatchObject({
    normalizedPath,
    ...(lineNumber && { lineNumber }),
  });
});
