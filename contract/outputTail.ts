/** The last `most` characters of a terminal's output, starting with a whole line if possible. */
export function outputTail(output: string, most: number): string {
  if (output.length <= most) return output;
  const tail = output.slice(-most);
  const lineEnd = tail.indexOf("\n");
  return lineEnd < most / 2 ? tail.slice(lineEnd + 1) : tail;
}
