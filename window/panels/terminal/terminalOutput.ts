import { outputTail } from "../../../contract";
import type { Emulator } from "./Emulator";

/** What the output needs of an emulator. */
export type Screen = Pick<Emulator, "write" | "replay" | "dispose">;

interface Output {
  screen?: Screen;
  /** what an emulator of an earlier page has drawn already */
  restored: string;
  /** what no emulator has been given yet */
  waiting: string;
  /** how much the emulator has been given and not yet drawn */
  backlog: number;
  /** the very end, for when the shell dies */
  latest: string;
}

const MOST_WAITING = 2_000_000;
/** A browser slows a hidden page down. Beyond this, a program's output waits for it, and not the program. */
const MOST_BACKLOG_WHILE_HIDDEN = 32 * 1024;
const LAST_WORDS_CHARS = 1000;

/** Cuts off more than it must, so that a flood isn't copied with every chunk. */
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

/** The host hears of a chunk when it is drawn, or at once when nobody is looking. */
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

/** From now on the terminal's output goes to this emulator, beginning with what came before. */
export function showOutputOn(id: number, screen: Screen): void {
  const output = outputOf(id);
  output.screen = screen;
  if (output.restored) screen.replay(output.restored);
  output.restored = "";
  drawWaiting(output);
}

/** A shell that has printed something has come as far as its prompt, or nearly. */
export const hasSpoken = (id: number): boolean => Boolean(outputs.get(id)?.latest);

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it takes out
const CONTROLS = /\x1b\[[0-?]*[ -/]*[@-~]|\x1b\][^\x07\x1b]*(?:\x07|\x1b\\)|[\x00-\x08\x0b-\x1f]/g;

export const lastWords = (id: number): string => (outputs.get(id)?.latest ?? "").replace(CONTROLS, "").trim();

export function forgetOutput(id: number): void {
  outputs.get(id)?.screen?.dispose();
  outputs.delete(id);
}
