import { outputTail } from "../../contract";
import { ScreenModes } from "./ScreenModes";

const KEPT_CHARS = 256 * 1024;
/** more than any prompt has */
const PROMPT_CHARS = 1000;
const GATHER_MS = 5;
/**
 * The program in a terminal is paused when the page (one loaded window of Vantre) has more than `ahead` characters left
 * to draw. Fast output is sent in pieces of about `ahead / PIECES` characters. Smaller pieces would take longer in
 * total, and larger ones would block the page.
 */
const PIECES = 4;
/** the value of `ahead` for a slow page */
const LEAST_AHEAD = 256 * 1024;
/**
 * A paused program continues when the page has less than this share of `ahead` left to draw. So new output arrives
 * before the page has nothing to do.
 */
const RESUME_SHARE = 0.75;
/**
 * For a fast page, `ahead` is the number of characters that it draws in this time. If `ahead` were larger, output would
 * still appear long after the user has pressed Ctrl+C.
 */
const AHEAD_MS = 80;
const MOST_AHEAD = 2 * 1024 * 1024;

/**
 * Sends the output of a terminal to the page that shows it. The page confirms what it has drawn. If it can't keep up,
 * the program in the terminal is paused. The end of the output is kept, so that the page can show it again after it was
 * reloaded.
 */
export class OutputFlow {
  /**
   * The end of the output, in two parts. New output is added to `newer`. When `newer` is full, it takes the place of
   * `older`, and a new part begins. This is faster than cutting one long text again and again.
   */
  private kept = { older: "", newer: "" };
  readonly modes = new ScreenModes();
  private gathered = "";
  private gathering?: NodeJS.Timeout;
  private unacknowledged = 0;
  private ahead = LEAST_AHEAD;
  private drawn = { since: 0, chars: 0 };
  private isPaused = false;
  private send?: (data: string) => void;

  constructor(private readonly source: { pause(): void; resume(): void }) {}

  /** the end of the output, with the shell's prompt if it waits for a command */
  get end(): string {
    return (this.kept.older + this.kept.newer).slice(-PROMPT_CHARS);
  }

  /**
   * From now on, sends the output with `send`, which leads to another page. Without `send`, nothing is sent. Returns
   * the end of the earlier output, so that the new page can show it.
   */
  sendTo(send?: (data: string) => void): string {
    this.send = send;
    this.gathered = "";
    this.forgive();
    const tail = outputTail(this.kept.older + this.kept.newer, KEPT_CHARS);
    return this.modes.before(tail) + tail;
  }

  /**
   * Takes new output of the terminal. If the terminal has printed nothing for some milliseconds, the output is sent at
   * once, since it's usually the echo of a pressed key. Otherwise it's gathered, and sent a few milliseconds later.
   */
  take(chunk: string): void {
    if (this.kept.newer.length > KEPT_CHARS) this.kept = { older: this.kept.newer, newer: "" };
    this.kept.newer += chunk;
    this.modes.follow(chunk);
    if (!this.send) return;
    this.gathered += chunk;
    this.unacknowledged += chunk.length;
    if (!this.gathering || this.gathered.length >= this.ahead / PIECES) this.flush();
    if (this.isPaused || this.unacknowledged <= this.ahead) return;
    this.isPaused = true;
    this.source.pause();
  }

  flush(): void {
    clearTimeout(this.gathering);
    this.gathering = undefined;
    if (!this.gathered) return;
    this.send?.(this.gathered);
    this.gathered = "";
    this.gathering = setTimeout(() => this.flush(), GATHER_MS);
  }

  acknowledge(chars: number): void {
    if (!(chars > 0)) return;
    this.drawn.chars += chars;
    const now = performance.now();
    const passed = now - this.drawn.since;
    if (passed >= AHEAD_MS) {
      this.ahead = Math.min(MOST_AHEAD, Math.max(LEAST_AHEAD, (this.drawn.chars * AHEAD_MS) / passed));
      this.drawn = { since: now, chars: 0 };
    }
    this.release(chars);
  }

  private release(chars: number): void {
    this.unacknowledged = Math.max(0, this.unacknowledged - chars);
    if (!this.isPaused || this.unacknowledged >= this.ahead * RESUME_SHARE) return;
    this.isPaused = false;
    this.source.resume();
  }

  /**
   * Called when the page is gone or its connection is broken. The page will never confirm the last output then, so all
   * output counts as drawn, and a paused program continues.
   */
  forgive(): void {
    this.release(this.unacknowledged);
  }
}
