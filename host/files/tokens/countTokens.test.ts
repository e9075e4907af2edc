import { countTokens as countByScript } from "gpt-tokenizer/encoding/o200k_base";
import { expect, it } from "vitest";
import { countTokens } from "./countTokens";

it.each([
  "export const answer = (question: string) => 42;\n",
  "Größe, 大きさ, размер 👩‍👩‍👧 𓀀",
  "\ufeffusing System;",
  "broken \ufffd\ufffd text",
  "<|endoftext|>",
])("counts as the package's own vocabulary does: %j", (text) => {
  expect(countTokens(text)).toBe(countByScript(text, { disallowedSpecial: new Set() }));
});
