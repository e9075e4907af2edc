/**
 * For a command to the browser that fails only because its page was closed or shows another document: the page's events
 * report that.
 */
export const ignoreFailure = (command: Promise<unknown>): void => void command.catch(() => {});
