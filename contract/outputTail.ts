/** The end of a terminal's output, at most so long and beginning with a whole line where there is one. */
export function outputTail(output: string, most: number): string {
  if (output.length <= most) return output;
  const tail = output.slice(-most);
  const lineEnd = tail.indexOf("\n");
  return lineEnd < most / 2 ? tail.slice(lineEnd + 1) : tail;
}
