import { PassThrough, type Readable } from "node:stream";

/**
 * After each command, the shell prints `mark`. This returns the output up to the mark, as a stream that ends there.
 * `marked` resolves to false if the shell's own stream ends before the mark.
 */
export function cutAtMark(source: Readable, mark: Buffer): { output: Readable; marked: Promise<boolean> } {
  const output = new PassThrough();
  let held: Buffer = Buffer.alloc(0);
  const marked = new Promise<boolean>((resolve) => {
    const finish = (isMarked: boolean) => {
      source.off("data", take);
      source.off("end", end);
      source.off("close", end);
      output.off("drain", go);
      source.resume();
      output.end();
      resolve(isMarked);
    };
    const end = () => finish(false);
    const go = () => void source.resume();
    const take = (chunk: Buffer) => {
      const bytes = held.length ? Buffer.concat([held, chunk]) : chunk;
      const at = bytes.indexOf(mark);
      if (at >= 0) {
        output.write(bytes.subarray(0, at));
        return finish(true);
      }
      // The mark may be split between two chunks.
      const safe = bytes.length - markedStart(bytes, mark);
      held = bytes.subarray(safe);
      if (!output.write(bytes.subarray(0, safe))) source.pause();
    };
    output.on("drain", go);
    source.on("data", take);
    source.on("end", end);
    source.on("close", end);
  });
  return { output, marked };
}

/** How many of the last bytes could be the beginning of the mark. */
function markedStart(bytes: Buffer, mark: Buffer): number {
  for (let length = Math.min(mark.length - 1, bytes.length); length > 0; length--)
    if (bytes.subarray(bytes.length - length).equals(mark.subarray(0, length))) return length;
  return 0;
}
