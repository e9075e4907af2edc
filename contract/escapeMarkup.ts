/** Makes text safe between the tags of XML or HTML. */
export const escapeMarkup = (text: string): string =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");

/** Makes text safe as an attribute's value in double quotes. */
export const escapeMarkupAttribute = (text: string): string => escapeMarkup(text).replaceAll('"', "&quot;");

/** A foreign text in a reminder mustn't pass for its end, and for the user's words after it. */
export const quoteReminderTags = (text: string): string =>
  text.replace(/<(?=\/?\s*system-reminder)/gi, "&lt;");

/** Nothing that a model writes into a summary may end it there, and go on as the user's words. */
export const withoutSummaryTags = (text: string): string =>
  text.replace(/<\/?(?:conversation_)?summary>/gi, "").trim();
