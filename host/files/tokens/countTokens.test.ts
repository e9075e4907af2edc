import { countTokens as countByScript } from "gpt-tokenizer/encoding/o200k_base";
import { expect, it } from "vitest";
import { countTokens } from "./countTokens";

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
  const text = "ab".repeat(50_000);
  expect(countTokens(text)).toBe(countByPackage(text));
});
