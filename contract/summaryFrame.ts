import { withoutSummaryTags } from "./escapeMarkup";

/** The text around the summary that replaces the earlier part of a model's conversation. */

const PREAMBLE =
  "Earlier history was summarized to fit your context window; this is normal. Files on disk are current. Re-read any file you need exact text from, and read your progress ledger if you keep one, then continue. The user's earlier messages stand before this summary. What it shows as done, commands included, isn't to be done again.";
const START = `<conversation_summary>\n${PREAMBLE}\n`;
const END = "\n</conversation_summary>\n";

/** Ends with a line break, since the user's own words can follow in the same message. */
export const frameSummary = (text: string): string => START + withoutSummaryTags(text) + END;

/** Returns the summary in the frame, or undefined for any other text. */
export const readSummaryFrame = (text: string): string | undefined =>
  text.startsWith(START) && text.endsWith(END) ? text.slice(START.length, -END.length) : undefined;
