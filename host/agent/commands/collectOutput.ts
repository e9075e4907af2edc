import { createWriteStream, mkdirSync, type WriteStream } from "node:fs";
import { dirname } from "node:path";
import type { Readable } from "node:stream";
import { finished } from "node:stream/promises";
import { StringDecoder } from "node:string_decoder";
import { MOST_STORED_BYTES } from "./shells";

/** Output up to this length is returned completely. */
export const LONGEST_OUTPUT = 30_000;
const HEAD = 2000;
const TAIL = 6000;

export interface CollectedOutput {
  stdout: string;
  stderr: string;
  /** the file with the whole output, if `stdout` and `stderr` hold only parts of it */
  outputFile?: string;
  /** the output was too long even for the file, which holds only its beginning */
  isFileCut?: true;
  outputLineCount?: number;
}

/** Keeps the beginning and the end of a text that may grow without limit. */
class CutText {
  private head = "";
  private tail = "";
  private length = 0;

  add(text: string): void {
    this.length += text.length;
    const room = LONGEST_OUTPUT - this.head.length;
    this.head += text.slice(0, room);
    if (text.length > room) this.tail = (this.tail + text.slice(room)).slice(-TAIL);
  }

  cut(): string {
    if (this.length <= HEAD + TAIL) return this.head + this.tail;
    const end = (this.head + this.tail).slice(-TAIL);
    const left = this.length - HEAD - end.length;
    return `${this.head.slice(0, HEAD)}\n…[${left} characters left out]…\n${end}`;
  }

  whole(): string {
    return this.head + this.tail;
  }
}

/**
 * Leaves out what was written over in the same line, as progress bars are. This is only for error output, where programs
 * draw them: in other output, the lines of an old file may end with `\r` alone.
 */
const withoutOverwritten = (text: string): string =>
  text
    .split("\n")
    .map((line) => line.slice(line.lastIndexOf("\r", line.length - 2) + 1))
    .join("\n");

/** Collects a command's output. Long output is written to a file, and only its beginning and end are returned. */
export function collectOutput(
  streams: { stdout: Readable; stderr: Readable },
  /** returns the path of the file for long output; the path changes if its folder is renamed while the command runs */
  outputFile: () => string,
  onText: (text: string) => void,
  mostStored = MOST_STORED_BYTES,
): () => Promise<CollectedOutput> {
  const texts = { stdout: new CutText(), stderr: new CutText() };
  const kept: Buffer[] = [];
  let length = 0;
  let lines = 0;
  let endsInLine = false;
  /** writes the output to the file; set once the output is too long to be returned completely */
  let spill: WriteStream | undefined;

  function openSpill(): WriteStream {
    const file = outputFile();
    try {
      mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    } catch {
      // Opening the file then fails too.
    }
    const stream = createWriteStream(file, { mode: 0o600 }).on("drain", resume).on("error", resume);
    for (const chunk of kept.splice(0)) stream.write(chunk);
    return stream;
  }
  const pause = () => {
    streams.stdout.pause();
    streams.stderr.pause();
  };
  const resume = () => {
    streams.stdout.resume();
    streams.stderr.resume();
  };

  for (const name of ["stdout", "stderr"] as const) {
    const decoder = new StringDecoder("utf8");
    const take = (text: string) => {
      if (!text) return;
      texts[name].add(text);
      onText(text);
    };
    streams[name].on("data", (chunk: Buffer) => {
      length += chunk.length;
      for (let at = chunk.indexOf(10); at >= 0; at = chunk.indexOf(10, at + 1)) lines++;
      endsInLine = chunk[chunk.length - 1] !== 10;
      take(decoder.write(chunk));
      if (spill?.destroyed || length > mostStored) return;
      if (length <= LONGEST_OUTPUT) return void kept.push(chunk);
      spill ??= openSpill();
      if (!spill.write(chunk)) pause();
    });
    streams[name].on("end", () => take(decoder.end()));
  }

  const ends = [finished(streams.stdout), finished(streams.stderr)];

  return async () => {
    await Promise.all(ends);
    if (!spill) return { stdout: texts.stdout.whole(), stderr: withoutOverwritten(texts.stderr.whole()) };
    const cut = { stdout: texts.stdout.cut(), stderr: withoutOverwritten(texts.stderr.cut()) };
    const isStored = await finished(spill.end()).then(
      () => true,
      () => false,
    );
    if (!isStored) return cut;
    return {
      ...cut,
      outputFile: outputFile(),
      ...(length > mostStored && { isFileCut: true }),
      outputLineCount: lines + (endsInLine ? 1 : 0),
    };
  };
}
