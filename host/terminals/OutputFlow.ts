import { outputTail } from "../../contract";
import { ScreenModes } from "./ScreenModes";

const KEPT_CHARS = 256 * 1024;
const GATHER_MS = 5;
/**
 * Fast output is sent in pieces, of which this many may wait for the page. Smaller pieces would take longer in total.
 * Larger ones would block the page while it draws them.
 */
const PIECES = 4;
/** How many characters may wait for a slow page. If there are more, the program in the terminal is paused. */
const LEAST_AHEAD = 256 * 1024;
/** A paused program goes on below this share of the limit, so that the page always has some output to draw. */
const RESUME_SHARE = 0.75;
/** For a fast page, the limit is what it draws in this time. After Ctrl+C, output goes on for as long. */
const AHEAD_MS = 80;
const MOST_AHEAD = 2 * 1024 * 1024;

/**
 * Sends a terminal's output to a page, no faster than it draws. Keeps the end of the output for the window's next page,
 * after a reload.
 */
export class OutputFlow {
  /** The end of the output, in two parts. A full `newer` replaces `older`, so that no long text is copied. */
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

  /** Sends all further output to another page, or to none. Returns the end of the output until now. */
  sendTo(send?: (data: string) => void): string {
    this.send = send;
    this.gathered = "";
    this.forgive();
    const tail = outputTail(this.kept.older + this.kept.newer, KEPT_CHARS);
    return this.modes.before(tail) + tail;
  }

  /**
   * Called with new output. After a quiet moment it's sent at once, since it's usually the echo of a key that the user
   * just pressed.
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
   * Counts all output as drawn, so that a paused program goes on. Called when the page's connection has broken off or
   * another page takes over. What didn't reach the page is never acknowledged.
   */
  forgive(): void {
    this.release(this.unacknowledged);
  }
}
