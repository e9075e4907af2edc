/*
 * Pins down how text typed into an address field is sorted into three kinds: a URL to open, a
 * query to search for, or a refusal with its reason.
 */
import { expect, it } from "vitest";
import { classifyAddressInput } from "./addressInput";

it.each([
  [" https://a.b/c ", "https://a.b/c"],
  ["vantre-file://local/a b.png", "vantre-file://local/a b.png"],
  ["example.com/x?q=1", "https://example.com/x?q=1"],
  ["//example.com", "https://example.com"],
  ["localhost", "http://localhost"],
  ["::1", "http://[::1]"],
  ["127.0.1", "http://127.0.1"],
  ["devbox:3000", "http://devbox:3000"],
  ["example.com:8443", "https://example.com:8443"],
  ["printer.local", "http://printer.local"],
  ["172.31.0.9/x", "http://172.31.0.9/x"],
  ["172.32.0.9", "https://172.32.0.9"],
])("%s opens %s", (text, url) => {
  expect(classifyAddressInput(text)).toEqual({ kind: "url", url });
});

// "word" has neither dot nor port, and the space in "a b.c" outweighs its dot.
it.each(["how to cook", "word", "a b.c"])("%s is searched for", (query) => {
  expect(classifyAddressInput(query)).toEqual({ kind: "search", query });
});

// Reasons name the scheme in lower case, however it was typed.
it.each([
  ["", "empty"],
  ["//", "empty_authority"],
  ["FTP://x", "scheme_not_allowed: ftp"],
  ["JavaScript:alert(1)", "scheme_not_allowed: javascript"],
  ["mailto:a@b.c", "scheme_not_allowed: mailto"],
  ["file:/etc/passwd", "scheme_not_allowed: file"],
  ["file:///etc/passwd", "scheme_not_allowed: file"],
])("%s is refused", (text, reason) => {
  expect(classifyAddressInput(text)).toEqual({ kind: "blocked", reason });
});
