import { rm } from "node:fs/promises";
import { patiently } from "./patiently";

/**
 * Removes a temporary file or folder. A failure is ignored, so that the work that needed the file can still return its
 * result.
 */
export const removeTemporary = (path: string): Promise<void> =>
  patiently(() => rm(path, { recursive: true, force: true })).catch(() => {});
