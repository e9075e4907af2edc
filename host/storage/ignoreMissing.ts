/**
 * Use this as in `readFile(path).catch(ignoreMissing)`. If the file is missing, the result is undefined. Other errors
 * are thrown again.
 */
export function ignoreMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== "ENOENT") throw error;
}
