import { withoutSummaryTags } from "./escapeMarkup";

/** How a model reads the summary that stands for the earlier part of its conversation. */

const PREAMBLE =
  "Earlier history was summarized to fit your context window; this is normal. Files on disk are current. Re-read any file you need exact text from, and read your progress ledger if you keep one, then continue.";
const START = `<conversation_summary>\n${PREAMBLE}\n`;
const END = "\n</conversation_summary>\n";

/** The last line is left empty: what follows in the same message can be the user's own words. */
export const frameSummary = (text: string): string => START + withoutSummaryTags(text) + END;

/** The text in the frame; nothing for any other. */
export const readSummaryFrame = (text: string): string | undefined =>
  text.startsWith(START) && text.endsWith(END) ? text.slice(START.length, -END.length) : undefined;
