import { rm } from "node:fs/promises";
import { patiently } from "./patiently";

/**
 * Removes a temporary file or folder. If that fails, it's left behind without an error, since an error would take the
 * place of the result for which the file was needed.
 */
export const removeTemporary = (path: string): Promise<void> =>
  patiently(() => rm(path, { recursive: true, force: true })).catch(() => {});
