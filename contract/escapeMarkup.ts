/** Makes text safe between the tags of XML or HTML. */
export const escapeMarkup = (text: string): string =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");

/** Makes text safe as an attribute's value in double quotes. */
export const escapeMarkupAttribute = (text: string): string => escapeMarkup(text).replaceAll('"', "&quot;");
