/** The editor searches its own text with the keys of the file search, and the terminal's shell its history. */
export const hasOwnSearch = ({ target }: Event): boolean =>
  target instanceof Element && target.closest(".monaco-wrapper, .monaco-editor, .xterm") !== null;
