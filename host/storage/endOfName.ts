/** As much of a file's name as so many bytes hold, from its end, which tells its kind. Systems take 255. */
export function endOfName(name: string, bytes: number): string {
  const all = Buffer.from(name);
  // The cut may go through a character.
  return all.length <= bytes ? name : all.toString("utf8", all.length - bytes).replace(/^\uFFFD+/, "");
}
