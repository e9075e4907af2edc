/**
 * A terminal gets the focus only when the user has requested one. If it took the focus when it merely appears, such as
 * after a reload, text meant for the chat would be run as a command.
 */
let isAwaited = false;

/** Sets whether the next terminal that appears gets the focus. */
export const awaitTerminal = (isAsked: boolean): void => {
  isAwaited = isAsked;
};

/**
 * Whether the terminal that has just appeared gets the focus. If the focus is in the list of terminals, it stays there.
 */
export function takesKeyboard(): boolean {
  const isAsked = isAwaited && !isTerminalTabBarFocused();
  isAwaited = false;
  return isAsked;
}

export const isTerminalTabBarFocused = (): boolean =>
  Boolean(document.activeElement?.closest('[data-testid="terminal-tab-bar"]'));

export const isTerminalFocused = (id: number): boolean =>
  Boolean(document.activeElement?.closest(`[data-terminal-id="${id}"]`));
