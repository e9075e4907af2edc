/** For a command that only fails when its page has gone or moved on, which its events tell. */
export const unheeded = (command: Promise<unknown>): void => void command.catch(() => {});
