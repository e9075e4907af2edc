const CUT_MARKER = "… [live output truncated; showing recent output] …\n";
const MOST_CHARS = 65_536;
const MOST_LINES = 50;

/** Adds a new piece to a running tool's output, and keeps only the end of a long output. */
export function appendLiveOutput(existing: string | undefined, chunk: string): string {
  const output =
    (existing?.startsWith(CUT_MARKER) ? existing.slice(CUT_MARKER.length) : (existing ?? "")) + chunk;
  if (output.length > MOST_CHARS) {
    const end = output.slice(-MOST_CHARS);
    const firstBreak = end.indexOf("\n");
    return CUT_MARKER + (firstBreak < end.length - 1 ? end.slice(firstBreak + 1) : end);
  }
  const lines = output.split("\n");
  return lines.length > MOST_LINES ? CUT_MARKER + lines.slice(-MOST_LINES).join("\n") : output;
}
