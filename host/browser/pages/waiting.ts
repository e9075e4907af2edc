/**
 * Ignores the failure of a command to the browser. Use it where the command fails only because its page was closed or
 * shows another document: the page's events report that.
 */
export const unheeded = (command: Promise<unknown>): void => void command.catch(() => {});
