/** Prompts are sent with Windows line endings, as they always have been. */
export const withCrLf = (text: string): string => text.replaceAll("\n", "\r\n");

/**
 * Replaces the template's {{KEY}} placeholders, in the order of `values`. A value may contain placeholders of later
 * keys.
 */
export const fillTemplate = (template: string, values: Readonly<Record<string, string>>): string =>
  Object.entries(values).reduce((text, [key, value]) => text.replaceAll(`{{${key}}}`, () => value), template);
