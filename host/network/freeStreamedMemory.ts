import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";

const SWEEP_EVERY_BYTES = 4_000_000;

let bytes = 0;
let collect: ((options: { type: "minor" }) => void) | undefined;

/**
 * Frees the memory of streamed data every few megabytes. Call this with each piece of a stream, since V8 would let more
 * than 30 MB of unused pieces pile up.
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
