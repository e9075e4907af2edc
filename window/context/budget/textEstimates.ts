/** Estimates a text's tokens from its length alone. */

const CHARS_PER_TOKEN = 3.5;
const OTHER_PROVIDERS = 4.3;
const PROVIDER_CHAR_RATIOS: Readonly<Record<string, number>> = {
  Anthropic: 3.5,
  OpenAI: 4,
  Google: 4.5,
  Vantre: 3.7,
};

export function estimateTokensForProvider(text: string, providerName?: string, multiplier = 1): number {
  if (!text) return 0;
  // `Object.hasOwn` keeps a provider named like an inherited property, such as "constructor", from
  // yielding a function as the ratio.
  const ratio =
    providerName === undefined
      ? CHARS_PER_TOKEN
      : Object.hasOwn(PROVIDER_CHAR_RATIOS, providerName)
        ? PROVIDER_CHAR_RATIOS[providerName]
        : OTHER_PROVIDERS;
  // A zero, negative or non-finite multiplier counts as 1, so 400 characters for OpenAI give 100
  // tokens.
  return (text.length / ratio) * (Number.isFinite(multiplier) && multiplier > 0 ? multiplier : 1);
}

/**
 * Leaves fractions, so that sums over many parts gather no rounding.
 */
export const tokensOfLength = (length: number): number => length / CHARS_PER_TOKEN;
export const estimateTextTokens = (text: string): number => tokensOfLength(text.length);
export const estimateTokensLocally = (text: string): number => Math.ceil(estimateTextTokens(text));
