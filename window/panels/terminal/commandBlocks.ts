import type { IBuffer, IMarker, Terminal } from "@xterm/xterm";

/** A command and its output. */
export interface CommandBlock {
  /** only the end if the output is long */
  text: string;
  /** the first line, with the prompt */
  commandLine: string;
  truncated: boolean;
  /** the number of lines of the whole block */
  lineCount: number;
}

const MOST_MARKERS = 200;
const MOST_LINES = 500;

function findLogicalLineStart(buffer: IBuffer, row: number): number {
  let start = row;
  while (start > 0 && buffer.getLine(start)?.isWrapped) start--;
  return start;
}

/** The text of the given rows, with wrapped lines joined. */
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

/** The nearest row above the cursor that starts with the same prompt and has text after it, else the first row. */
function findEarlierPrompt(buffer: IBuffer, cursor: number, prompt: string): number {
  let row = prompt ? cursor - 1 : 0;
  while (row > 0 && !buffer.getLine(row)?.translateToString().trimEnd().startsWith(`${prompt} `)) row--;
  return Math.max(0, row);
}

/** Finds the latest command without help from the shell, by marking the row where the user pressed Enter. */
export function createCommandBlockTracker(emulator: Pick<Terminal, "buffer" | "registerMarker">) {
  let markers: IMarker[] = [];
  let hasTyped = false;
  let hasRun = false;

  return {
    /** must be called before the input is sent, while the cursor is still on the command */
    noteInput(data: string): void {
      if (/[^\r\n]/.test(data)) hasTyped = true;
      if (data.includes("\x03") || data.includes("\x15")) hasTyped = false;
      if (!hasTyped || !/[\r\n]/.test(data)) return;
      hasTyped = false;
      hasRun = true;
      // Full-screen programs use a separate buffer, whose rows mean nothing later.
      const marker = emulator.buffer.active.type === "normal" && emulator.registerMarker(0);
      if (marker) markers.push(marker);
      if (markers.length > MOST_MARKERS) markers.shift()?.dispose();
    },

    /** after a reload, commands may have run although there are no markers for them */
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
      // Lines of one command, and commands without output, form one block. If the command's row no longer exists,
      // because the screen was cleared or the output was too long, the block starts at the top.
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
