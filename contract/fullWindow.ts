const FULL = [
  /context_length_exceeded|maximum_tokens/i,
  /context length|context window|maximum context|token limit|maximum input length/i,
  /(prompt|input|request|messages?) (is |are )?too long/i,
];

/** Whether a provider's error says that a prompt doesn't fit the model's context window. */
export function tellsOfFullWindow(text: string): boolean {
  if (/\b429\b/.test(text) && /rate.?limit|too many requests|quota/i.test(text)) return false;
  return (
    FULL.some((pattern) => pattern.test(text)) ||
    (/exceeded|exceeds/i.test(text) && /token|context|length/i.test(text)) ||
    (/too long/i.test(text) && /context|token/i.test(text))
  );
}

/** The size of the context window that the error names, if any. */
export function toldWindow(text: string): number | undefined {
  const [, after, before] =
    /(?:maximum|limit|available|window|size|up to)\D{0,40}(\d[\d,]{3,})|(\d[\d,]{3,}) (?:token )?(?:maximum|limit)/i.exec(
      text,
    ) ?? [];
  return Number((after ?? before)?.replaceAll(",", "")) || undefined;
}

/** The size of the prompt that the error names, if any, without the room for the answer. */
export function toldPromptSize(text: string): number | undefined {
  const [, ...sizes] =
    /(\d[\d,]{3,}) (?:tokens? )?in the messages|(?:resulted in|contains|too long:) (?:at least )?(\d[\d,]{3,})/i.exec(
      text,
    ) ?? [];
  return Number(sizes.find(Boolean)?.replaceAll(",", "")) || undefined;
}
