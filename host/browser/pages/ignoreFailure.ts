/**
 * Ignores the failure of a command that was sent to a browser page. Use this for commands that fail only if the page
 * has been closed. Other code reacts to the closing itself.
 */
export const ignoreFailure = (command: Promise<unknown>): void => void command.catch(() => {});
