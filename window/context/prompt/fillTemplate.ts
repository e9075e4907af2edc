/** Prompt texts are kept with the line ends in which they have always been sent. */
export const withCrLf = (text: string): string => text.replaceAll("\n", "\r\n");

/**
 * Puts the values into the template's {{KEY}} places, one key after the other. A value goes in as it is,
 * whatever characters it holds; a place inside it is filled by the keys that follow.
 */
export const fillTemplate = (template: string, values: Readonly<Record<string, string>>): string =>
  Object.entries(values).reduce((text, [key, value]) => text.replaceAll(`{{${key}}}`, () => value), template);
