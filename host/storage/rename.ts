import { rename as renameOnce } from "node:fs/promises";
import { patiently } from "./patiently";

/** Renames a file or folder, also onto an existing file. On Windows, it waits while another program has it open. */
export const rename = (from: string, to: string): Promise<void> => patiently(() => renameOnce(from, to));
