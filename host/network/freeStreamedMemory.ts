import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";

const SWEEP_EVERY_BYTES = 4_000_000;

let bytes = 0;
let collect: ((options: { type: "minor" }) => void) | undefined;

/**
 * Counts streamed bytes, and frees their memory now and then. Each piece of a stream is a new buffer outside the heap,
 * and V8 lets more than 30 MB of dead ones gather before it looks at them. A collection of the young objects alone
 * frees them, and is short.
 */
export function freeStreamedMemory({ length }: Uint8Array | string): void {
  bytes += length;
  if (bytes < SWEEP_EVERY_BYTES) return;
  bytes = 0;
  if (!collect) {
    setFlagsFromString("--expose-gc");
    collect = runInNewContext("gc");
    setFlagsFromString("--no-expose-gc");
  }
  collect?.({ type: "minor" });
}
