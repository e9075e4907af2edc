import { countTokens as countByPackage } from "gpt-tokenizer/encoding/o200k_base";

/** How many tokens a text has for GPT-4o. Other models differ a little. */
export const countTokens = (text: string): number =>
  // A mark such as "<|endoftext|>" is counted as the text that it is here.
  countByPackage(text, { disallowedSpecial: new Set() });
