/** Removes line breaks and invisible characters that may have been pasted with an API key. */
export const cleanKey = (text: string): string => text.replace(/[\p{Cc}\p{Cf}\u2028\u2029]/gu, "").trim();
