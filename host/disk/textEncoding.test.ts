/*
 * Checks `encodingOf` on short texts that aren't valid UTF-8.
 */
import { expect, it } from "vitest";
import { encodingOf } from "./textEncoding";

it.each([
  ["windows-1252", "Grüße aus Köln: [a-zäöüß]"],
  ["windows-1252", "La créée coûte 5 €… «là-bas»"],
  // Russian, Chinese and Japanese
  ["utf-8", "Ïðèâåò, ìèð"],
  ["utf-8", "int a; // ÄãºÃ£¬ÊÀ½ç"],
  ["utf-8", "¥Æ¥¹¥È,5"],
])("guesses %s for bytes that would read as '%s' in Windows-1252", (encoding, read) => {
  // "latin1" keeps only the low byte of each character, so "€" would become 0xAC instead of 0x80.
  const bytes = Buffer.from(read.replace("€", "\x80").replace("…", "\x85"), "latin1");
  expect(encodingOf(bytes)).toBe(encoding);
});
