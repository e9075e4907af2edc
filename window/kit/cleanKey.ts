/** Removes the line ends and invisible separators that a pasted key can bring along. */
export const cleanKey = (text: string): string => text.replace(/[\p{Cc}\p{Cf}\u2028\u2029]/gu, "").trim();
