import { type Stats, statSync } from "node:fs";

/** Null for what isn't there, what the user may not look at, and a link that leads to itself. */
export function statsOf(path: string): Stats | null {
  try {
    return statSync(path);
  } catch {
    return null;
  }
}
