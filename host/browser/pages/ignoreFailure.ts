/**
 * For a browser command that fails only if its page was closed or has navigated. The page's events report that anyway.
 */
export const ignoreFailure = (command: Promise<unknown>): void => void command.catch(() => {});
