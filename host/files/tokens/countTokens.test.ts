/*
 * Compares `countTokens` with the gpt-tokenizer package, whose counts are the expected values, and
 * checks on temporary files when `countFileTokens` estimates.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { countTokens as countByScript } from "gpt-tokenizer/encoding/o200k_base";
import { expect, it } from "vitest";
import { countFileTokens } from "./countFileTokens";
import { countTokens } from "./countTokens";

/**
 * With the empty set, `<|endoftext|>` is encoded like ordinary text instead of raising an error.
 */
const countByPackage = (text: string) => countByScript(text, { disallowedSpecial: new Set() });

it.each([
  "export const answer = (question: string) => 42;\n",
  "Größe, 大きさ, размер 👩‍👩‍👧 𓀀",
  "\ufeffusing System;",
  "broken \ufffd\ufffd text",
  "<|endoftext|>",
  "\tconst unlikelyIdentifierXyzzy = '0xdeadbeefcafe';\r\n\r\n      // ======================================\n",
  "Donaudampfschifffahrtsgesellschaftskapitän, คำที่ไม่มีช่องว่าง",
])("counts as the package's own vocabulary does: %j", (text) => {
  expect(countTokens(text)).toBe(countByPackage(text));
});

it("counts a long text without any break, too", () => {
  // `countTokens` cuts these 100,000 letters into parts of 256 bytes, which mustn't change the sum
  // here.
  const text = "ab".repeat(50_000);
  expect(countTokens(text)).toBe(countByPackage(text));
});

it.each([
  ["text", "a", 1_000_000],
  ["a photo", "\0", 0],
])("estimates a large file only if it holds text: %s", (_, filling, tokens) => {
  // Above 2 MiB, the size is divided by 4, so 4,000,000 bytes give 1,000,000. Zero bytes are taken
  // as binary and give 0.
  const folder = mkdtempSync(join(tmpdir(), "vantre-tokens-"));
  writeFileSync(join(folder, "file"), filling.repeat(4_000_000));
  expect(countFileTokens(join(folder, "file"))).toBe(tokens);
  rmSync(folder, { recursive: true });
});
