/*
 * Condenses its parts into 24 hex digits; the zero bytes keep "ab", "c" apart from "a", "bc".
 */
import { createHash } from "node:crypto";

export function digestOf(...parts: (string | Int32Array)[]): string {
  const hash = createHash("sha256");
  for (const part of parts) hash.update(part).update("\0");
  return hash.digest("hex").slice(0, 24);
}
