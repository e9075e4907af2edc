/** Shortens a file's name to this many bytes. Its end is kept, which tells the file's kind. */
export function endOfName(name: string, bytes: number): string {
  const all = Buffer.from(name);
  // The cut may go through a character.
  return all.length <= bytes ? name : all.toString("utf8", all.length - bytes).replace(/^\uFFFD+/, "");
}
