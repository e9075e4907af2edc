import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";

const SWEEP_EVERY_BYTES = 4_000_000;

let bytes = 0;
let collect: ((options: { type: "minor" }) => void) | undefined;

/**
 * Call this with each piece of a stream. After every few megabytes, it frees the memory of the pieces that are no
 * longer used. V8 alone would wait until they fill more than 30 MB.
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
