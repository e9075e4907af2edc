/** Makes text safe between the tags of XML or HTML. */
export const escapeMarkup = (text: string): string =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");

/** Makes text safe as an attribute's value in double quotes. */
export const escapeMarkupAttribute = (text: string): string => escapeMarkup(text).replaceAll('"', "&quot;");

/**
 * Escapes the tags of reminders in a text that is put into one. Otherwise the text could end the reminder early, and
 * the model would take the rest for the user's words.
 */
export const quoteReminderTags = (text: string): string =>
  text.replace(/<(?=\/?\s*system-reminder)/gi, "&lt;");

/** Removes the tags of summaries from a summary's text, for the same reason. */
export const withoutSummaryTags = (text: string): string =>
  text.replace(/<\/?(?:conversation_)?summary>/gi, "").trim();
