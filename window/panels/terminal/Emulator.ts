import { FitAddon } from "@xterm/addon-fit";
import { Terminal } from "@xterm/xterm";
import "@xterm/xterm/css/xterm.css";
import { LogCategory, logger, resolvePlatform } from "../../core";
import { isPressed } from "../../keyboard";
import { copyText } from "../../kit";
import { type CommandBlock, createCommandBlockTracker } from "./commandBlocks";
import { terminalForm } from "./terminalForms";
import { showOutputOn } from "./terminalOutput";

/** How long a program gets another size, so that it draws itself anew when it has its own again. */
const OTHER_SIZE_MS = 100;

/** How far the wheel turns for one line. That makes three lines for a notch, as when the output is scrolled. */
const WHEEL_PX_A_LINE = 33;
/** What shells show while a quote or a loop is still open, such as "> " and "dquote> ". */
const GOES_ON = /^([a-z]+ ?)*> $/;
/** Shells that read what stands in braces to its end before they run any of it. */
const READS_BRACES = /^(ba|da|a|k|z)?sh$/;

const emulators = new Map<number, Emulator>();

export function copyOutput(text: string): void {
  if (text)
    copyText(text).catch((error) =>
      logger.error(LogCategory.RENDERER, "[TERMINAL] Clipboard write failed: {}", error),
    );
}

export const shownEmulator = (id: number): Emulator | undefined => emulators.get(id);
export const emulatorOf = (id: number): Emulator => emulators.get(id) ?? new Emulator(id);

/**
 * The screen of one terminal. It lives as long as its shell, shown or not, so that a full-screen program
 * and the lines scrolled away are as they were after a change of tab.
 */
export class Emulator {
  private readonly form = terminalForm(resolvePlatform(), window.hostAPI.getOsVersion());
  private readonly terminal = new Terminal(this.form.options);
  private readonly fitting = new FitAddon();
  private readonly tracker = createCommandBlockTracker(this.terminal);
  private readonly element = document.createElement("div");
  /** what the wheel has turned and no line was scrolled for, in lines */
  private wheeled = 0;
  /** whether a view hears commands for it */
  takesCommands = false;
  /** what stood before the cursor at the first key */
  private prompt?: string;

  constructor(private readonly id: number) {
    emulators.set(id, this);
    this.element.style.height = "100%";
    this.terminal.loadAddon(this.fitting);
    this.terminal.attachCustomKeyEventHandler((event) => {
      if (isPressed(event, "Mod+Shift+C")) {
        event.preventDefault();
        if (event.type === "keydown") copyOutput(this.terminal.getSelection());
        return false;
      }
      // Left to the browser, pasting comes back as an event of its own.
      return !isPressed(event, "Mod+V") && !isPressed(event, "Mod+Shift+V");
    });
    this.terminal.attachCustomWheelEventHandler((event) => this.scrollProgram(event));
    this.terminal.onData((data) => this.send(data));
    this.terminal.onResize(({ cols, rows }) => window.terminalAPI.resize(id, cols, rows));
  }

  /** Fills the area, which must have a size. */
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
      renderer.onContextLoss(() => renderer.dispose());
      this.terminal.loadAddon(renderer);
    } catch (error) {
      logger.warn(LogCategory.TERMINAL, "The terminal is drawn without the GPU: {}", error);
    }
  }

  write(text: string, drawn: () => void): void {
    this.terminal.write(text, drawn);
  }

  /** The questions in old output were answered then; a second answer would be typed into the shell. */
  replay(text: string): void {
    this.tracker.noteReplay();
    this.terminal.options.disableStdin = true;
    this.terminal.write(text, () => {
      this.terminal.options.disableStdin = false;
      if (this.terminal.buffer.active.type === "alternate") this.askForRedraw();
    });
  }

  /** A full-screen program prints only what changes, so the end of its output may be only part of its picture. */
  private askForRedraw(): void {
    const { id, terminal } = this;
    window.terminalAPI.resize(id, terminal.cols - 1, terminal.rows);
    setTimeout(() => window.terminalAPI.resize(id, terminal.cols, terminal.rows), OTHER_SIZE_MS);
  }

  /** A full-screen program without a mouse gets arrow keys, as many as lines would scroll by. */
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

  /** Whether the shell waits for the rest of a command, which another one would join. */
  get goesOn(): boolean {
    const line = this.textBeforeCursor();
    return line !== this.prompt && GOES_ON.test(line);
  }

  /** Several lines arrive in one piece, so that the first command doesn't read the others as its input. */
  run(command: string, shell: string): void {
    const isBlock = command.includes("\n");
    const takesPieces = this.terminal.modes.bracketedPasteMode || !READS_BRACES.test(shell);
    if (isBlock) this.terminal.paste(takesPieces ? command : `{\n${command}\n}`);
    this.send(isBlock ? "\r" : `${command}\r`);
    this.terminal.scrollToBottom();
  }

  /** What is selected, or else the latest command with its output. */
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
