import { rm } from "node:fs/promises";
import { patiently } from "./patiently";

/** Deletes a file if it exists. On Windows, this waits a few seconds for other programs to close the file. */
export const removeFile = (path: string): Promise<void> => patiently(() => rm(path, { force: true }));
