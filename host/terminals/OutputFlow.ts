import { outputTail } from "../../contract";
import { ScreenModes } from "./ScreenModes";

const KEPT_CHARS = 256 * 1024;
const GATHER_MS = 5;
/**
 * Fast output is sent in pieces. Each is this fraction (1 / `PIECES`) of what the page may still have to draw. Smaller
 * pieces take longer in total, and larger ones block the page.
 */
const PIECES = 4;
/**
 * The program in the terminal is paused when the page has more characters left to draw than the field `ahead` says.
 * This is the value of `ahead` for a slow page.
 */
const LEAST_AHEAD = 256 * 1024;
/** A paused program continues when less than this share of `ahead` is left to draw, so that the page is never idle. */
const RESUME_SHARE = 0.75;
/** For a fast page, `ahead` is what it draws in this time. So output stops soon after Ctrl+C. */
const AHEAD_MS = 80;
const MOST_AHEAD = 2 * 1024 * 1024;

/** Sends a terminal's output to a page as fast as it draws, and keeps the end for a reloaded page. */
export class OutputFlow {
  /** The end of the output. A full `newer` becomes `older`, which saves copying a long text. */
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

  /** Sends further output to another page, or to none. Returns the end of the earlier output. */
  sendTo(send?: (data: string) => void): string {
    this.send = send;
    this.gathered = "";
    this.forgive();
    const tail = outputTail(this.kept.older + this.kept.newer, KEPT_CHARS);
    return this.modes.before(tail) + tail;
  }

  /** Takes new output. After a pause, it's sent at once, since it's usually the echo of a pressed key. */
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

  /** Counts all output as drawn, so that a paused program continues. A lost page never confirms its output. */
  forgive(): void {
    this.release(this.unacknowledged);
  }
}
