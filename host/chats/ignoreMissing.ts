/** For `readFile(path).catch(ignoreMissing)`: a missing file gives undefined, other errors are thrown again. */
export function ignoreMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== "ENOENT") throw error;
}
