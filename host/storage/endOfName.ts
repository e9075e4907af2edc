/** The end of a file's name, which tells its kind, in at most this many bytes. Systems take names of 255. */
export function endOfName(name: string, bytes: number): string {
  const all = Buffer.from(name);
  // The cut may go through a character.
  return all.length <= bytes ? name : all.toString("utf8", all.length - bytes).replace(/^\uFFFD+/, "");
}
