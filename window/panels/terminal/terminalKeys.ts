export const isTerminalTabBarFocused = (): boolean =>
  Boolean(document.activeElement?.closest('[data-testid="terminal-tab-bar"]'));
