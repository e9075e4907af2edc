/** The longest tool result that a summary keeps whole. */
const TOOL_SUMMARY_MAX_CHARS = 3072;

/** Keeps the beginning and the end, and says how much is missing between them. */
export function truncateMiddle(text: string, most = TOOL_SUMMARY_MAX_CHARS): string {
  if (text.length <= most) return text;
  const half = Math.floor(most / 2);
  const omitted = text.length - 2 * half;
  return `${text.slice(0, half)}…[${omitted} chars omitted]…${half > 0 ? text.slice(-half) : ""}`;
}
