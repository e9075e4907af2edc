/** A file named in a reply, perhaps with a line: "guide.md:12", "guide.md#L12" or "guide.md(12)". */
export interface InlineFileReference {
  /**
   * Has single forward slashes, while `pathText` keeps them as written.
   */
  normalizedPath: string;
  pathText: string;
  lineNumber?: number;
}

const PLACES = [
  /:~?L?(\d+)(?::(\d+))?(?:-\d+)?(?:,\d+)*$/,
  /#L(\d+)(?:C(\d+))?(?:-L?\d+(?:C\d+)?)?$/,
  /\((\d+)(?:,(\d+))?\)$/,
];

export function parseInlineFileReference(text: string): InlineFileReference | null {
  const shown = readFileUrl(text.trim());
  const { pathText, lineNumber } = splitPlace(shown);
  const slashed = pathText.replaceAll("\\", "/");
  // Two leading slashes mark a network path, so the one lost in joining is put back: "//server//a"
  // becomes "//server/a".
  const normalizedPath = (/^\/\/(?!\/)/.test(slashed) ? "/" : "") + slashed.replace(/\/{2,}/g, "/");
  if (!normalizedPath) return null;
  return { normalizedPath, pathText, ...(lineNumber !== undefined && { lineNumber }) };
}

function splitPlace(text: string): { pathText: string; lineNumber?: number } {
  for (const pattern of PLACES) {
    const place = pattern.exec(text);
    if (!place) continue;
    // A missing column counts as 1 to pass the next test. A zero means that this is no place, and
    // "guide.md:0" stays whole.
    const [line, column] = [place[1], place[2] ?? "1"].map(Number);
    return line > 0 && column > 0
      ? { pathText: text.slice(0, place.index), lineNumber: line }
      : { pathText: text };
  }
  return { pathText: text };
}

function readFileUrl(text: string): string {
  if (!/^file:\/\//i.test(text) || !URL.canParse(text)) return text;
  const { host, pathname, hash } = new URL(text);
  try {
    // The hash is kept, since `splitPlace` reads the line from it.
    const path = decodeURIComponent(pathname).replace(/^\/(?=[a-z]:\/)/i, "") + hash;
    return host && host !== "localhost" ? `//${host}${path}` : path;
  } catch {
    return text;
  }
}
