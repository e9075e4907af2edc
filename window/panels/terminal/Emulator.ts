import { FitAddon } from "@xterm/addon-fit";
import { Terminal } from "@xterm/xterm";
import "@xterm/xterm/css/xterm.css";
import { LogCategory, logger, resolvePlatform } from "../../core";
import { isPressed } from "../../keyboard";
import { type CommandBlock, createCommandBlockTracker } from "./commandBlocks";
import { terminalForm } from "./terminalForms";
import { showOutputOn } from "./terminalOutput";

/** A program that finds its size unchanged may draw nothing. */
const OTHER_SIZE_MS = 100;

const emulators = new Map<number, Emulator>();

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

  constructor(private readonly id: number) {
    emulators.set(id, this);
    this.element.style.height = "100%";
    this.terminal.loadAddon(this.fitting);
    // Left to the browser, pasting comes back as an event of its own.
    this.terminal.attachCustomKeyEventHandler(
      (event) => !isPressed(event, "Mod+V") && !isPressed(event, "Mod+Shift+V"),
    );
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

  private send(data: string): void {
    this.tracker.noteInput(data);
    window.terminalAPI.write(this.id, data);
  }

  run(command: string): void {
    this.send(`${command}\r`);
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
