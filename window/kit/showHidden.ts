/**
 * Invisible characters. Joiners and variation selectors are left out, since words and emoji need them, and so
 * is the CR of a line break.
 */
const HIDDEN =
  /(?!\t|\n|\u200c|\u200d|\ufe0e|\ufe0f|\r\n)[\p{Cc}\p{Default_Ignorable_Code_Point}\u2028\u2029]/gu;

/** Shows invisible characters as codes, including those that change the order in which others appear. */
export const showHidden = (text: string): string =>
  text.replace(HIDDEN, (character) => `\\u{${character.codePointAt(0)?.toString(16)}}`);
