import { randomBytes } from "node:crypto";
import { addExtension } from "msgpackr";
import { type HostFrame, packFrame, READY_FORMS } from "../../contract/wire";

/** Bytes that are sent from where they lie: packing a long chat or a large tree takes too long. */
export class ReadyBytes {
  constructor(
    readonly parts: Uint8Array[],
    readonly arriveAs: keyof typeof READY_FORMS,
  ) {}
}

/** Stands in the packed frame where the bytes belong. */
const MARK = randomBytes(16);
const MARK_HEAD_BYTES = 2;
let met: ReadyBytes | undefined;

addExtension({
  Class: ReadyBytes,
  type: READY_FORMS.list,
  pack(ready: ReadyBytes) {
    met = ready;
    return MARK;
  },
});

/** The frame in parts, to be sent one after another. It can hold ready bytes in one place. */
export function packParts(frame: HostFrame): Uint8Array[] {
  met = undefined;
  const packed = packFrame(frame);
  if (!met) return [packed];
  const { parts, arriveAs } = met as ReadyBytes;
  const head = Buffer.alloc(6);
  head[0] = 0xc9;
  head.writeUInt32BE(
    parts.reduce((sum, { length }) => sum + length, 0),
    1,
  );
  head[5] = READY_FORMS[arriveAs];
  const at = Buffer.from(packed.buffer, packed.byteOffset, packed.length).indexOf(MARK);
  return [
    packed.subarray(0, at - MARK_HEAD_BYTES),
    head,
    ...joinAdjacent(parts),
    packed.subarray(at + MARK.length),
  ];
}

/** Lines that lie behind one another, as those of one file do, are one part. */
export function joinAdjacent(lines: Uint8Array[]): Uint8Array[] {
  const parts: Uint8Array[] = [];
  for (let next = 0; next < lines.length; ) {
    const { buffer, byteOffset } = lines[next];
    let end = byteOffset;
    while (lines[next]?.buffer === buffer && lines[next].byteOffset === end) end += lines[next++].length;
    parts.push(new Uint8Array(buffer, byteOffset, end - byteOffset));
  }
  return parts;
}
