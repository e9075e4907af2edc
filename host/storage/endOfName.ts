/** Shortens a file's name to this many bytes. The end of the name is kept, since it holds the extension. */
export function endOfName(name: string, bytes: number): string {
  const all = Buffer.from(name);
  // The cut can split a character. What is left of it is removed.
  return all.length <= bytes ? name : all.toString("utf8", all.length - bytes).replace(/^\uFFFD+/, "");
}
