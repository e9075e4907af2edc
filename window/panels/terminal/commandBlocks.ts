import type { IBuffer, IMarker, Terminal } from "@xterm/xterm";

/** A command and what it printed. */
export interface CommandBlock {
  /** only the end of a long one */
  text: string;
  /** its first line, with the prompt */
  commandLine: string;
  truncated: boolean;
  /** of the whole block */
  lineCount: number;
}

const MOST_MARKERS = 200;
const MOST_LINES = 500;

function findLogicalLineStart(buffer: IBuffer, row: number): number {
  let start = row;
  while (start > 0 && buffer.getLine(start)?.isWrapped) start--;
  return start;
}

/** The text of these rows, with lines that the terminal wrapped in one piece. */
function readLines(buffer: IBuffer, first: number, last: number): string[] {
  const lines: string[] = [];
  let line = "";
  for (let row = first; row <= last; row++) {
    const goesOn = row < last && buffer.getLine(row + 1)?.isWrapped;
    line += buffer.getLine(row)?.translateToString(!goesOn) ?? "";
    if (goesOn) continue;
    lines.push(line.trimEnd());
    line = "";
  }
  return lines;
}

/** The latest row above this one that begins with the same prompt and goes on, or else the top. */
function findEarlierPrompt(buffer: IBuffer, cursor: number, prompt: string): number {
  let row = prompt ? cursor - 1 : 0;
  while (row > 0 && !buffer.getLine(row)?.translateToString().trimEnd().startsWith(`${prompt} `)) row--;
  return Math.max(0, row);
}

/** Finds the latest command without help from the shell: it marks the row on which a typed line was sent. */
export function createCommandBlockTracker(emulator: Pick<Terminal, "buffer" | "registerMarker">) {
  let markers: IMarker[] = [];
  let hasTyped = false;
  let hasRun = false;

  return {
    /** before the input is sent, so that the cursor still stands on the command */
    noteInput(data: string): void {
      if (/[^\r\n]/.test(data)) hasTyped = true;
      if (data.includes("\x03") || data.includes("\x15")) hasTyped = false;
      if (!hasTyped || !/[\r\n]/.test(data)) return;
      hasTyped = false;
      hasRun = true;
      // A full-screen program draws on a buffer of its own, whose rows mean nothing afterwards.
      const marker = emulator.buffer.active.type === "normal" && emulator.registerMarker(0);
      if (marker) markers.push(marker);
      if (markers.length > MOST_MARKERS) markers.shift()?.dispose();
    },

    /** for what was typed before a reload, of which only the text is left */
    noteReplay(): void {
      hasRun = true;
    },

    readLatestBlock(): CommandBlock | null {
      const buffer = emulator.buffer.normal;
      const cursor = buffer.baseY + buffer.cursorY;
      markers = markers.filter(({ line }) => line >= 0);
      const rows = new Set(markers.map(({ line }) => line).filter((line) => line <= cursor));
      if (!hasRun) return null;
      const prompt = buffer.getLine(cursor)?.translateToString(true).trim() ?? "";
      const latest = rows.size > 0 ? Math.max(...rows) : findEarlierPrompt(buffer, cursor, prompt);
      // The lines of one command, or commands that printed nothing, make one block. One that has cleared the
      // screen, or printed more than is kept, begins at the top of what is left.
      let start = findLogicalLineStart(buffer, latest);
      while (rows.has(start - 1)) start = findLogicalLineStart(buffer, start - 1);
      const lines = readLines(buffer, start, cursor - 1);
      const isLeftOver = (line: string) => !line || (lines.length > 1 && line === prompt);
      while (lines.length > 0 && isLeftOver(lines[lines.length - 1].trim())) lines.pop();
      if (lines.length === 0) return null;
      return {
        text: lines.slice(-MOST_LINES).join("\n"),
        commandLine: lines[0],
        truncated: lines.length > MOST_LINES,
        lineCount: lines.length,
      };
    },
  };
}
