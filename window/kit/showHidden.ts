/**
 * Characters that can't be seen. Joiners and variation signs are left out, since they belong to words and emoji,
 * and so is the CR of a line's end.
 */
const HIDDEN =
  /(?!\t|\n|\u200c|\u200d|\ufe0e|\ufe0f|\r\n)[\p{Cc}\p{Default_Ignorable_Code_Point}\u2028\u2029]/gu;

/** Writes out characters that can't be seen, or that have others appear in another order or not at all. */
export const showHidden = (text: string): string =>
  text.replace(HIDDEN, (character) => `\\u{${character.codePointAt(0)?.toString(16)}}`);
