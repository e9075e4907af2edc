/** For the `catch` of a reading: a missing file gives undefined, and any other error is thrown on. */
export function ignoreMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== "ENOENT") throw error;
}
