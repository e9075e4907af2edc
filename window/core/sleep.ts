/**
 * Resolves after at least `ms` milliseconds, and can't be cancelled.
 */
export const sleep = (ms: number): Promise<undefined> => new Promise((resolve) => setTimeout(resolve, ms));
