// biome-ignore lint/suspicious/noControlCharactersInRegex: the expression looks for control characters
const SWITCH = /\x1bc|\x1b\[\?([\d;]{1,40})([hl])/g;
const LONGEST_SWITCH = 44;
/** The terminal modes to remember: arrow keys, the mouse, the alternate screen, and bracketed paste. */
const KEPT = new Set(["1", "1000", "1002", "1003", "1006", "47", "1047", "1049", "2004"]);

/**
 * Programs print control sequences that switch terminal modes on and off. This remembers which modes are on. A reloaded
 * window of Vantre gets only the end of the terminal's output, and the sequence that switched a mode on may have been
 * printed before that.
 */
export class ScreenModes {
  private readonly onSince = new Map<string, number>();
  /** how many characters have been printed */
  length = 0;
  /** the end of the last chunk, since a control sequence can be split between two chunks */
  private end = "";

  follow(chunk: string): void {
    // Skips plain text, to save time.
    const text = this.end || chunk.includes("\x1b") ? this.end + chunk : "";
    for (const { 1: modes, 2: state, index } of text.matchAll(SWITCH)) {
      // "\x1bc" switches all modes off. The command `reset` prints it.
      if (!modes) this.onSince.clear();
      for (const mode of modes?.split(";") ?? []) {
        if (state === "l") this.onSince.delete(mode);
        else if (KEPT.has(mode)) this.onSince.set(mode, this.length - this.end.length + index);
      }
    }
    this.length += chunk.length;
    const end = text.slice(-LONGEST_SWITCH);
    this.end = end.includes("\x1b") ? end : "";
  }

  isOn(mode: string): boolean {
    return this.onSince.has(mode);
  }

  /** Whether the mode was switched on, or on again, after the first `printed` characters of output. */
  wasSetAfter(mode: string, printed: number): boolean {
    return (this.onSince.get(mode) ?? -1) >= printed;
  }

  /**
   * `tail` is the end of the output, which a reloaded window gets. Returns the control sequences for the modes that
   * were switched on before `tail` begins.
   */
  before(tail: string): string {
    const earlier = [...this.onSince].filter(([, since]) => since < this.length - tail.length);
    return earlier.map(([mode]) => `\x1b[?${mode}h`).join("");
  }
}
