/** Shortens a file's name to this many bytes. The end stays, since it holds the extension. */
export function endOfName(name: string, bytes: number): string {
  const all = Buffer.from(name);
  // Removes the rest of a character that the cut has split.
  return all.length <= bytes ? name : all.toString("utf8", all.length - bytes).replace(/^\uFFFD+/, "");
}
