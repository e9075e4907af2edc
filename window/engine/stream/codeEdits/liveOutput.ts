const CUT_MARKER = "… [live output truncated; showing recent output] …\n";
const MOST_CHARS = 65_536;
const MOST_LINES = 50;

/** The end of what a running tool has printed so far, together with the new piece. */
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
