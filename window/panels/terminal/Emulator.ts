import { FitAddon } from "@xterm/addon-fit";
import { Terminal } from "@xterm/xterm";
import "@xterm/xterm/css/xterm.css";
import { LogCategory, logger, resolvePlatform } from "../../core";
import { takeClipboardKeys } from "./clipboardKeys";
import { type CommandBlock, createCommandBlockTracker } from "./commandBlocks";
import { terminalForm } from "./terminalForms";
import { showOutputOn } from "./terminalOutput";

/** A program is told a different size for this long. It redraws itself when it's told the real size again. */
const OTHER_SIZE_MS = 100;

/** How far the wheel turns to scroll one line. One notch scrolls three lines, as in normal output. */
const WHEEL_PX_A_LINE = 33;
/** Matches the prompts of an unfinished command, such as "> " and "dquote> ". */
const GOES_ON = /^([a-z]+ ?)*> $/;
/** Shells that read a whole block in braces before they run any of it. */
const READS_BRACES = /^(ba|da|a|k|z)?sh$/;

const emulators = new Map<number, Emulator>();

export const shownEmulator = (id: number): Emulator | undefined => emulators.get(id);
export const emulatorOf = (id: number): Emulator => emulators.get(id) ?? new Emulator(id);

/**
 * The screen of one terminal. It exists as long as its shell, even while hidden, so that full-screen programs and the
 * scrollback survive a change of tabs.
 */
export class Emulator {
  private readonly form = terminalForm(resolvePlatform(), window.hostAPI.getOsVersion());
  private readonly terminal = new Terminal(this.form.options);
  private readonly fitting = new FitAddon();
  private readonly tracker = createCommandBlockTracker(this.terminal);
  private readonly element = document.createElement("div");
  /** wheel movement that hasn't scrolled a line yet, in lines */
  private wheeled = 0;
  /** whether a view is ready to run commands in this terminal */
  takesCommands = false;
  /** the text before the cursor at the first key press */
  private prompt?: string;

  constructor(private readonly id: number) {
    emulators.set(id, this);
    this.element.style.height = "100%";
    this.terminal.loadAddon(this.fitting);
    takeClipboardKeys(this.terminal, this.form.copiesWithCtrlC);
    this.terminal.attachCustomWheelEventHandler((event) => this.scrollProgram(event));
    this.terminal.onData((data) => this.send(data));
    this.terminal.onResize(({ cols, rows }) => window.terminalAPI.resize(id, cols, rows));
  }

  /** Shows the terminal in `area`, which must have a size. */
  showIn(area: HTMLElement): void {
    if (this.element.parentElement !== area) area.append(this.element);
    if (this.terminal.element) return this.fitting.fit();
    this.terminal.open(this.element);
    if (this.form.usesGpu) void this.drawWithGpu();
    this.fitting.fit();
    window.terminalAPI.resize(this.id, this.terminal.cols, this.terminal.rows);
    showOutputOn(this.id, this);
  }

  private async drawWithGpu(): Promise<void> {
    try {
      const renderer = new (await import("@xterm/addon-webgl")).WebglAddon();
      renderer.onContextLoss(() => {
        renderer.dispose();
        this.fitting.fit();
      });
      this.terminal.loadAddon(renderer);
      // The GPU draws narrower characters, so more of them fit.
      this.fitting.fit();
    } catch (error) {
      logger.warn(LogCategory.TERMINAL, "The terminal is drawn without the GPU: {}", error);
    }
  }

  write(text: string, drawn: () => void): void {
    this.terminal.write(text, drawn);
  }

  /**
   * Draws old output without sending anything to the shell. The output may contain queries, and replies to them would
   * appear as typed text.
   */
  replay(text: string): void {
    this.tracker.noteReplay();
    this.terminal.options.disableStdin = true;
    this.terminal.write(text, () => {
      this.terminal.options.disableStdin = false;
      if (this.terminal.buffer.active.type === "alternate") this.askForRedraw();
    });
  }

  /** Full-screen programs print only changes, so the restored output may show only part of their screen. */
  private askForRedraw(): void {
    const { id, terminal } = this;
    window.terminalAPI.resize(id, terminal.cols - 1, terminal.rows);
    setTimeout(() => window.terminalAPI.resize(id, terminal.cols, terminal.rows), OTHER_SIZE_MS);
  }

  /** Scrolls a full-screen program that doesn't support the mouse, by sending arrow keys. */
  private scrollProgram(event: WheelEvent): boolean {
    const { buffer, modes } = this.terminal;
    if (buffer.active.type === "normal" || modes.mouseTrackingMode !== "none" || event.shiftKey) return true;
    event.preventDefault();
    this.wheeled +=
      event.deltaMode === WheelEvent.DOM_DELTA_LINE ? event.deltaY : event.deltaY / WHEEL_PX_A_LINE;
    const lines = Math.trunc(this.wheeled);
    this.wheeled -= lines;
    const key = (modes.applicationCursorKeysMode ? "\x1bO" : "\x1b[") + (lines < 0 ? "A" : "B");
    if (lines) this.send(key.repeat(Math.abs(lines)));
    return false;
  }

  private send(data: string): void {
    this.tracker.noteInput(data);
    this.prompt ??= this.textBeforeCursor();
    window.terminalAPI.write(this.id, data);
  }

  private textBeforeCursor(): string {
    const { active } = this.terminal.buffer;
    const line = active.getLine(active.baseY + active.cursorY);
    return line?.translateToString(false, 0, active.cursorX) ?? "";
  }

  /** Whether the shell waits for the rest of a command. A new command would become part of it. */
  get goesOn(): boolean {
    const line = this.textBeforeCursor();
    return line !== this.prompt && GOES_ON.test(line);
  }

  /** Sends several lines as one block. Otherwise the first command could read the next ones as its input. */
  run(command: string, shell: string): void {
    const isBlock = command.includes("\n");
    const takesPieces = this.terminal.modes.bracketedPasteMode || !READS_BRACES.test(shell);
    if (isBlock) this.terminal.paste(takesPieces ? command : `{\n${command}\n}`);
    this.send(isBlock ? "\r" : `${command}\r`);
    this.terminal.scrollToBottom();
  }

  /** Returns the selected text, else the latest command with its output. */
  readBlock(): CommandBlock | null {
    const text = this.terminal.getSelection();
    if (!text.trim()) return this.tracker.readLatestBlock();
    const lines = text.split("\n");
    return { text, commandLine: lines[0], truncated: false, lineCount: lines.length };
  }

  focus(): void {
    this.terminal.focus();
  }

  dispose(): void {
    emulators.delete(this.id);
    this.terminal.dispose();
    this.element.remove();
  }
}
