/**
 * Tells whether a text contains a fenced code block marked with a lower-case shell language.
 */
const COMMANDS = new Set(["terminal", "bash", "sh", "zsh", "shell"]);

export const isCommandLanguage = (language: string): boolean => COMMANDS.has(language);

export const holdsCommands = (text: string): boolean =>
  Array.from(text.matchAll(/`{3,}(\w+)\s*\n/g)).some(([, language]) => isCommandLanguage(language));
