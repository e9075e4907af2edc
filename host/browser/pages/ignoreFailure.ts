/**
 * Ignores the failure of a command that was sent to a browser page. Use it for commands that fail only if the page has
 * been closed. Other code is told of that by an event.
 */
export const ignoreFailure = (command: Promise<unknown>): void => void command.catch(() => {});
