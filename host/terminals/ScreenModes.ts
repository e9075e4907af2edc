// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it looks for
const SWITCH = /\x1b\[\?([\d;]{1,40})([hl])/g;
const LONGEST_SWITCH = 44;
/** Arrow keys, the mouse and its forms, the second screen, and bracketed paste. */
const KEPT = new Set(["1", "1000", "1002", "1003", "1006", "47", "1047", "1049", "2004"]);

/**
 * Remembers which modes a program has switched on. A full-screen program does that only at its start, which the kept
 * end of its output may no longer hold.
 */
export class ScreenModes {
  private readonly onSince = new Map<string, number>();
  /** how much has been printed */
  length = 0;
  /** a switch may be cut in two */
  private end = "";

  follow(chunk: string): void {
    // A flood of plain text isn't copied.
    const text = this.end || chunk.includes("\x1b") ? this.end + chunk : "";
    for (const { 1: modes, 2: state, index } of text.matchAll(SWITCH))
      for (const mode of modes.split(";")) {
        if (state === "l") this.onSince.delete(mode);
        else if (KEPT.has(mode)) this.onSince.set(mode, this.length - this.end.length + index);
      }
    this.length += chunk.length;
    const end = text.slice(-LONGEST_SWITCH);
    this.end = end.includes("\x1b") ? end : "";
  }

  isOn(mode: string): boolean {
    return this.onSince.has(mode);
  }

  /** Whether it was switched on, or on anew, once so much had been printed. */
  wasSetAfter(mode: string, printed: number): boolean {
    return (this.onSince.get(mode) ?? -1) >= printed;
  }

  /** What switches on the modes that began before this end of the output. */
  before(tail: string): string {
    const earlier = [...this.onSince].filter(([, since]) => since < this.length - tail.length);
    return earlier.map(([mode]) => `\x1b[?${mode}h`).join("");
  }
}
