import { randomBytes } from "node:crypto";
import { addExtension } from "msgpackr";
import { type HostFrame, JSON_LINES, packFrame } from "../../contract/wire";

/** Lines of JSON that are sent from where they lie: copying a long chat for each answer takes too long. */
export class JsonLines {
  constructor(
    readonly lines: Uint8Array[],
    readonly arriveAs: keyof typeof JSON_LINES,
  ) {}
}

/** Stands in the packed frame where the lines belong. */
const MARK = randomBytes(16);
const MARK_HEAD_BYTES = 2;
let met: JsonLines | undefined;

addExtension({
  Class: JsonLines,
  type: JSON_LINES.list,
  pack(lines: JsonLines) {
    met = lines;
    return MARK;
  },
});

/** The frame in parts, to be sent one after another. It can hold lines in one place. */
export function packParts(frame: HostFrame): Uint8Array[] {
  met = undefined;
  const packed = packFrame(frame);
  if (!met) return [packed];
  const { lines, arriveAs } = met as JsonLines;
  const head = Buffer.alloc(6);
  head[0] = 0xc9;
  head.writeUInt32BE(
    lines.reduce((sum, { length }) => sum + length, 0),
    1,
  );
  head[5] = JSON_LINES[arriveAs];
  const at = Buffer.from(packed.buffer, packed.byteOffset, packed.length).indexOf(MARK);
  return [
    packed.subarray(0, at - MARK_HEAD_BYTES),
    head,
    ...joinAdjacent(lines),
    packed.subarray(at + MARK.length),
  ];
}

/** Lines that lie behind one another, as those of one file do, are one part. */
export function joinAdjacent(lines: Uint8Array[]): Uint8Array[] {
  const parts: Uint8Array[] = [];
  for (const line of lines) {
    const last = parts.at(-1);
    if (last?.buffer === line.buffer && last.byteOffset + last.length === line.byteOffset)
      parts[parts.length - 1] = new Uint8Array(line.buffer, last.byteOffset, last.length + line.length);
    else parts.push(line);
  }
  return parts;
}
