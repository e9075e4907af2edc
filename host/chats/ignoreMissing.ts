/**
 * Used as `readFile(path).catch(ignoreMissing)`: a missing file gives undefined, and any other error is thrown again.
 */
export function ignoreMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== "ENOENT") throw error;
}
