import { outputTail } from "../../../contract";
import type { Emulator } from "./Emulator";

/** The parts of an emulator that are needed to show output. */
export type Screen = Pick<Emulator, "write" | "replay" | "dispose">;

interface Output {
  screen?: Screen;
  /** output from before the page was reloaded */
  restored: string;
  /** output that hasn't been passed to an emulator yet */
  waiting: string;
  /** how many characters the emulator has received but not yet drawn */
  backlog: number;
  /** the end of the output, shown if the shell dies */
  latest: string;
}

const MOST_WAITING = 2_000_000;
/**
 * Browsers slow down hidden pages. If an emulator still has to draw more than this, further output waits here
 * instead, and the program needn't wait.
 */
const MOST_BACKLOG_WHILE_HIDDEN = 32 * 1024;
const LAST_WORDS_CHARS = 1000;

/** Cuts off more than necessary, so that a fast program doesn't cause a copy for every chunk. */
const keepEnd = (text: string) => (text.length > MOST_WAITING ? outputTail(text, MOST_WAITING * 0.75) : text);

const outputs = new Map<number, Output>();

function outputOf(id: number): Output {
  const output = outputs.get(id) ?? { restored: "", waiting: "", backlog: 0, latest: "" };
  outputs.set(id, output);
  return output;
}

function draw(output: Output, text: string, drawn?: () => void): void {
  output.backlog += text.length;
  output.screen?.write(text, () => {
    output.backlog -= text.length;
    drawn?.();
    if (output.backlog === 0) drawWaiting(output);
  });
}

function drawWaiting(output: Output): void {
  const { waiting } = output;
  output.waiting = "";
  if (waiting) draw(output, waiting);
}

/**
 * Passes a chunk to the emulator, and reports it to the host once it's drawn. If the page is hidden or the terminal has
 * no emulator yet, it's reported at once.
 */
export function receiveOutput(id: number, data: string): void {
  const output = outputOf(id);
  const acknowledge = () => window.terminalAPI.ack(id, data.length);
  output.latest = (output.latest + data.slice(-LAST_WORDS_CHARS)).slice(-LAST_WORDS_CHARS);
  const isBehind = output.waiting || (document.hidden && output.backlog > MOST_BACKLOG_WHILE_HIDDEN);
  if (!output.screen || isBehind) output.waiting = keepEnd(output.waiting + data);
  else if (document.hidden) draw(output, data);
  else return draw(output, data, acknowledge);
  acknowledge();
}

export function restoreOutput(id: number, text: string): void {
  Object.assign(outputOf(id), { restored: text, latest: text.slice(-LAST_WORDS_CHARS) });
}

/** Connects an emulator with the terminal's output, starting with the earlier output. */
export function showOutputOn(id: number, screen: Screen): void {
  const output = outputOf(id);
  output.screen = screen;
  if (output.restored) screen.replay(output.restored);
  output.restored = "";
  drawWaiting(output);
}

/** Whether the shell has printed anything. If so, it has reached its prompt, or nearly. */
export const hasSpoken = (id: number): boolean => Boolean(outputs.get(id)?.latest);

// biome-ignore lint/suspicious/noControlCharactersInRegex: these characters are removed
const CONTROLS = /\x1b\[[0-?]*[ -/]*[@-~]|\x1b\][^\x07\x1b]*(?:\x07|\x1b\\)|[\x00-\x08\x0b-\x1f]/g;

export const lastWords = (id: number): string => (outputs.get(id)?.latest ?? "").replace(CONTROLS, "").trim();

export function forgetOutput(id: number): void {
  outputs.get(id)?.screen?.dispose();
  outputs.delete(id);
}
