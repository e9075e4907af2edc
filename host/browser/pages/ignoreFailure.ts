/**
 * Ignores the failure of a command that was sent to a browser page. Use this for commands that fail only if
 * the page has been closed, since other code deals with closed pages.
 */
export const ignoreFailure = (command: Promise<unknown>): void => void command.catch(() => {});
