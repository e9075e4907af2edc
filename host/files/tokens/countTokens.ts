import { countTokens as count } from "gpt-tokenizer/encoding/o200k_base";

/** Special tokens in a text are just text here. */
const PLAIN = { allowedSpecial: new Set<string>(), disallowedSpecial: new Set<string>() };

/** How many tokens a model reads in a text. Models differ a little; this is one common way to cut. */
export const countTokens = (text: string): number => count(text, PLAIN);
