/** The end of a terminal's output, at most so long and beginning with a whole line where there is one. */
export function outputTail(output: string, most: number): string {
  if (output.length <= most) return output;
  const tail = output.slice(-most);
  const lineEnd = tail.indexOf("\n");
  return lineEnd < most / 2 ? tail.slice(lineEnd + 1) : tail;
}

/** Lets the output grow by half before it is cut, so that a flood isn't copied with every chunk. */
export const appendOutput = (output: string, chunk: string, most: number): string =>
  output.length > most * 1.5 ? outputTail(output + chunk, most) : output + chunk;
