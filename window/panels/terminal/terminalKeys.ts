/**
 * The keyboard goes to a terminal only when the user asked for one. One that merely appears, after a start, a
 * reload or a change of project, would get what is written for the chat, and run it.
 */
let isAwaited = false;

/** The next terminal on screen gets the keyboard, or no longer does. */
export const awaitTerminal = (isAsked: boolean): void => {
  isAwaited = isAsked;
};

/** Whether the terminal that now shows gets the keyboard. Whoever works in the list of terminals stays there. */
export function takesKeyboard(): boolean {
  const isAsked = isAwaited && !isTerminalTabBarFocused();
  isAwaited = false;
  return isAsked;
}

export const isTerminalTabBarFocused = (): boolean =>
  Boolean(document.activeElement?.closest('[data-testid="terminal-tab-bar"]'));

export const isTerminalFocused = (id: number): boolean =>
  Boolean(document.activeElement?.closest(`[data-terminal-id="${id}"]`));
