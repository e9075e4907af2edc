/**
 * Gets a text out of a failure of unknown shape, and tells from its code or that text whether it
 * was a timeout. An empty string counts as no text, so the search moves on to the next candidate.
 */
const textOf = (value: unknown): string | undefined =>
  typeof value === "string" && value ? value : undefined;

/** Returns an error's text, whatever form the error has. */
export function failureText(error: unknown, fallback: string): string {
  if (typeof error === "string" && error) return error;
  if (typeof error !== "object" || error === null) return fallback;
  const { message, error: inner, statusText } = error as Record<string, unknown>;
  const nested = (inner as { message?: unknown } | undefined)?.message;
  const said = [message, inner, nested, statusText].map(textOf).find(Boolean);
  // An Error without any text gets the fallback, since as JSON it would usually be just "{}".
  if (said || error instanceof Error) return said ?? fallback;
  try {
    return JSON.stringify(error);
  } catch {
    return fallback;
  }
}

export function isTimeoutFailure(error: unknown, text: string): boolean {
  const { code, error: inner } = (error ?? {}) as { code?: unknown; error?: { code?: unknown } };
  const codes = [code, inner?.code].map((value) => String(value).toUpperCase());
  return codes.includes("TIMEOUT") || codes.includes("TTFT_TIMEOUT") || /timed out/i.test(text);
}
