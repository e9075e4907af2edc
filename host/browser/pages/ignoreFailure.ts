/** For commands that only fail when their page is gone, which the page's events report anyway. */
export const ignoreFailure = (command: Promise<unknown>): void => void command.catch(() => {});
