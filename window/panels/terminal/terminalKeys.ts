import { resolvePlatform } from "../../core";

export type TerminalShortcut = "new" | "split" | "next" | "previous" | "focusTabs" | "kill";

export const isInTerminal = ({ target }: Event): boolean =>
  target instanceof Element && target.closest(".xterm") !== null;

export const isTerminalTabBarFocused = (): boolean =>
  Boolean(document.activeElement?.closest('[data-testid="terminal-tab-bar"]'));

const KEYS: Record<"mac" | "other", Record<string, TerminalShortcut | undefined>> = {
  mac: {
    "Ctrl+Shift+Backquote": "new",
    "Meta+Backslash": "split",
    "Alt+Meta+ArrowRight": "next",
    "Alt+Meta+ArrowLeft": "previous",
    "Meta+Shift+Backslash": "focusTabs",
    "Meta+Backspace": "kill",
  },
  other: {
    "Ctrl+Shift+Backquote": "new",
    "Ctrl+Shift+Digit5": "split",
    "Alt+ArrowRight": "next",
    "Alt+ArrowLeft": "previous",
    "Ctrl+Shift+Backslash": "focusTabs",
    Delete: "kill",
  },
};

/** By the key's place, since Shift changes its character. */
export function terminalShortcutOf(event: KeyboardEvent): TerminalShortcut | undefined {
  const held = [
    event.ctrlKey && "Ctrl",
    event.altKey && "Alt",
    event.metaKey && "Meta",
    event.shiftKey && "Shift",
  ];
  return KEYS[resolvePlatform() === "darwin" ? "mac" : "other"][
    [...held, event.code].filter(Boolean).join("+")
  ];
}
