/**
 * Puts the key in `x-api-key` and fixes the API's version.
 */
export const anthropicHeaders = (apiKey: string): Record<string, string> => ({
  "x-api-key": apiKey,
  "anthropic-version": "2023-06-01",
});
