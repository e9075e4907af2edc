import { rename as renameOnce } from "node:fs/promises";
import { patiently } from "./patiently";

/**
 * Renames a file or folder, and replaces a file that has the new name. On Windows, it waits while another program has
 * the file open.
 */
export const rename = (from: string, to: string): Promise<void> => patiently(() => renameOnce(from, to));
