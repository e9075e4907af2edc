import { rename as renameOnce } from "node:fs/promises";
import { patiently } from "./patiently";

/** Moves a file or a folder, or puts a file in another's place. */
export const rename = (from: string, to: string): Promise<void> => patiently(() => renameOnce(from, to));
