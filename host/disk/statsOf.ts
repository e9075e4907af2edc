import { type Stats, statSync } from "node:fs";

/** Returns null if the path doesn't exist, the user may not access it, or it's a link that leads to itself. */
export function statsOf(path: string): Stats | null {
  try {
    return statSync(path);
  } catch {
    return null;
  }
}
