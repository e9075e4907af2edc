/** Makes text safe between the tags of XML or HTML. */
export const escapeMarkup = (text: string): string =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");

/** Makes text safe as an attribute's value in double quotes. */
export const escapeMarkupAttribute = (text: string): string => escapeMarkup(text).replaceAll('"', "&quot;");

/** Keeps a text inside a reminder from ending the reminder early, and passing the rest for the user's words. */
export const quoteReminderTags = (text: string): string =>
  text.replace(/<(?=\/?\s*system-reminder)/gi, "&lt;");

/** Keeps a model's summary from ending its own frame early, and passing the rest for the user's words. */
export const withoutSummaryTags = (text: string): string =>
  text.replace(/<\/?(?:conversation_)?summary>/gi, "").trim();
