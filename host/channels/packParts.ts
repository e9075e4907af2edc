import { randomBytes } from "node:crypto";
import { addExtension } from "msgpackr";
import { type HostFrame, packFrame, READY_FORMS } from "../../contract/wire";

/**
 * A large value, such as a long chat, whose bytes are already in the form in which Vantre's windows receive them.
 * Sending these bytes unchanged saves time.
 */
export class Ready<Value> {
  /** never set; tells the compiler what the window receives */
  declare readonly value: Value;

  constructor(
    readonly parts: Uint8Array[],
    readonly arriveAs: keyof typeof READY_FORMS,
  ) {}
}

/** What the host may send when a window expects a `Value`. */
export type Sendable<Value> = Value | Ready<Value> | { [Key in keyof Value]: Sendable<Value[Key]> };

/**
 * While `packParts` works, this mark stands in the place of each `Ready`. In the end, the `Ready`'s own bytes
 * replace the mark.
 */
const MARK = randomBytes(16);
/** MessagePack writes this many bytes before `MARK`. */
const MARK_HEAD_BYTES = 2;
let met: Ready<unknown>[] = [];

addExtension({
  Class: Ready,
  type: READY_FORMS.list,
  pack(ready: Ready<unknown>) {
    met.push(ready);
    return MARK;
  },
});

/**
 * Packs a frame, which is one message to a window. Returns its bytes in several parts, so that the large `Ready` values
 * needn't be copied.
 */
export function packParts(frame: HostFrame): Uint8Array[] {
  met = [];
  const packed = packFrame(frame);
  let rest = Buffer.from(packed.buffer, packed.byteOffset, packed.length);
  const before = met.flatMap(({ parts, arriveAs }) => {
    // The head of a MessagePack extension: a code, the length of its bytes, and its type.
    const head = Buffer.alloc(6);
    head[0] = 0xc9;
    head.writeUInt32BE(
      parts.reduce((sum, { length }) => sum + length, 0),
      1,
    );
    head[5] = READY_FORMS[arriveAs];
    const at = rest.indexOf(MARK);
    const packedBefore = rest.subarray(0, at - MARK_HEAD_BYTES);
    rest = rest.subarray(at + MARK.length);
    return [packedBefore, head, ...joinAdjacent(parts)];
  });
  return [...before, rest];
}

/** Joins byte arrays that lie side by side in memory, so that fewer parts are sent. */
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
