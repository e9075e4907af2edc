import { existsSync } from "node:fs";

/** Whether nothing is there. What lies on a disk that doesn't answer isn't gone. */
export function isGone(path: string): boolean {
  try {
    return !existsSync(path);
  } catch {
    return false;
  }
}
