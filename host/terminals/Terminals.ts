import { stat } from "node:fs/promises";
import { homedir } from "node:os";
import type { IPty } from "@lydell/node-pty";
import type { ListedTerminal, TerminalOptions, TerminalReader } from "../../contract";
import type { Caller } from "../channels";
import { freeStreamedMemory } from "../network/freeStreamedMemory";
import type { KnownProjects, Project } from "../storage/knownProjects";
import { realFolder } from "../storage/realFolder";
import { findProgram } from "../system/findProgram";
import { guarded, unguard } from "../system/processGuard";
import { userEnvironment } from "../system/userEnvironment";
import type { Windows } from "../windows/windows";
import { createTyping } from "./createTyping";
import { OutputFlow } from "./OutputFlow";
import { isShellIn, readShell } from "./readShell";

interface Terminal {
  id: number;
  shell: string;
  project?: Project;
  /** where the shell was started */
  folder: string;
  /** the page (one loaded window of Vantre) that last showed the terminal */
  page: Caller;
  pty: IPty;
  type: ReturnType<typeof createTyping>;
  flow: OutputFlow;
  ended: Promise<void>;
  /** the shell's state just before the user ran the first command in it */
  prompt?: {
    /** whether `PASTE_MODE` was on */
    isMarked: boolean;
    shell: ReturnType<typeof readShell>;
  };
  /**
   * how many characters the terminal had printed when the user last typed; undefined if the line at the prompt is empty
   */
  typedAt?: number;
  /** how many characters the terminal had printed when the user pressed Enter; undefined after any other key */
  enteredAt?: number;
}

const KILL_AFTER_MS = 2000;
const LOOK_AGAIN_MS = 2000;

/** The terminal mode "bracketed paste". Most shells switch it on only while they wait for a command. */
const PASTE_MODE = "2004";
/** Enter, Ctrl+C and Ctrl+U. After each of these keys, the line at the shell's prompt is empty. */
const SENDS_OFF = ["\r", "\x03", "\x15"];
const SECOND_SCREENS = ["1049", "1047", "47"];

const isText = (text: unknown) => typeof text === "string";
const isSize = (count: unknown): count is number => Number.isInteger(count) && (count as number) > 0;

/**
 * If the system has no language set, this sets the encoding to UTF-8. Without an encoding, shells would show "ü" as two
 * numbers.
 */
function inUtf8(env: Record<string, string>): Record<string, string> {
  const { LC_ALL, LC_CTYPE, LANG } = env;
  if (process.platform !== "linux" || !/^(C|POSIX)?$/.test(LC_ALL || LC_CTYPE || LANG || "")) return env;
  return { ...env, [LC_ALL ? "LC_ALL" : "LC_CTYPE"]: "C.UTF-8" };
}

/**
 * Runs the shells of all terminals. When a window is closed, each of its shells ends as soon as no command runs in it.
 */
export class Terminals {
  private readonly running = new Map<number, Terminal>();
  private lastId = 0;

  constructor(private readonly windows: Windows) {
    const shownBy = ({ pageId }: Caller) =>
      [...this.running.values()].filter(({ page }) => page.pageId === pageId);
    windows.onPageGone((page) => {
      for (const { flow } of shownBy(page)) flow.sendTo();
    });
    windows.onPageInterrupted((page) => {
      for (const { flow } of shownBy(page)) flow.forgive();
    });
    windows.onWindowClosed((windowId) => {
      for (const terminal of this.ofWindow(windowId)) void this.endWhenIdle(terminal);
    });
  }

  /** Returns the new terminal's id, or -1 if the folder or program doesn't exist. */
  async create(
    page: Caller,
    shell: string,
    args: string[],
    options: TerminalOptions,
    project?: Project,
  ): Promise<number> {
    const { cwd = homedir(), name = "xterm-256color", cols, rows } = options;
    // Anything but text would crash the terminal library, and the whole host with it.
    if (!Array.isArray(args) || ![shell, cwd, name, ...args].every(isText)) return -1;
    const program = findProgram([shell]);
    const [folder, { spawn }] = await Promise.all([stat(cwd).catch(() => null), import("@lydell/node-pty")]);
    if (!program || !folder?.isDirectory()) return -1;
    const pty = guarded(
      spawn(program, args, {
        name,
        cwd,
        cols: isSize(cols) ? cols : 80,
        rows: isSize(rows) ? rows : 24,
        env: inUtf8({ ...userEnvironment(), COLORTERM: "truecolor", ...options.env }),
      }),
    );
    const id = ++this.lastId;
    const flow = new OutputFlow(pty);
    const ended = new Promise<void>((resolve) =>
      pty.onExit(({ exitCode, signal }) => {
        this.running.delete(id);
        unguard(pty);
        flow.flush();
        this.windows.send(terminal.page, "terminal:exit", { id, exitCode: signal ? 128 + signal : exitCode });
        resolve();
      }),
    );
    const type = createTyping(pty);
    const terminal: Terminal = { id, shell, project, folder: realFolder(cwd), page, pty, type, flow, ended };
    this.running.set(id, terminal);
    pty.onData((chunk) => {
      freeStreamedMemory(chunk);
      flow.take(chunk);
    });
    if (this.windows.has(page.pageId)) this.showIn(page, terminal);
    return id;
  }

  /** Lists the window's terminals, and sends their output to this page from now on. */
  list(page: Caller): ListedTerminal[] {
    return this.ofWindow(page.windowId).map((terminal) => {
      const { id, shell, project } = terminal;
      return {
        id,
        shell,
        projectPath: project?.folder,
        running: true,
        output: this.showIn(page, terminal),
      };
    });
  }

  write(caller: Caller, id: number, data: string): void {
    const terminal = isText(data) && this.own(caller, id);
    if (!terminal) return;
    if (data.includes("\r"))
      terminal.prompt ??= {
        isMarked: terminal.flow.modes.isOn(PASTE_MODE),
        shell: readShell(terminal.pty.pid, terminal.flow.end),
      };
    const { length } = terminal.flow.modes;
    terminal.typedAt = SENDS_OFF.some((key) => data.endsWith(key)) ? undefined : length;
    terminal.enteredAt = data.endsWith("\r") ? length : undefined;
    terminal.type(data);
  }

  /**
   * Before a command is typed into the terminal for the user, this tells which program would receive it:
   * - "shell": a shell that waits for a command
   * - "newShell": a shell in which nothing was run yet
   * - "elsewhere": a shell that waits for a command, but isn't known to be in its project's folder
   * - "program": another program, or a shell in which the user has typed half a command; then nothing may be typed for
   *   them
   */
  async readerOf(caller: Caller, id: number): Promise<TerminalReader> {
    const terminal = this.own(caller, id);
    if (!terminal) return "program";
    const { project, prompt, flow, typedAt } = terminal;
    // A full-screen program is open, such as an editor.
    if (SECOND_SCREENS.some((mode) => flow.modes.isOn(mode))) return "program";
    // The user may have typed part of a command, unless a new prompt has appeared since the last key.
    if (typedAt !== undefined && !flow.modes.wasSetAfter(PASTE_MODE, typedAt)) return "program";
    if (!prompt) return !project || terminal.folder === project.folder ? "newShell" : "elsewhere";
    // Until the shell has printed a line break, it hasn't read the last command.
    const isReading = flow.modes.length === terminal.enteredAt;
    if (prompt.isMarked && (isReading || !flow.modes.isOn(PASTE_MODE))) return "program";
    if (!(await this.look(terminal)).isAtPrompt) return "program";
    const isInPlace = !project || (await isShellIn(project.folder, terminal.pty.pid, flow.end));
    return isInPlace ? "shell" : "elsewhere";
  }

  private async look({ pty, prompt, flow }: Terminal): Promise<{ isAtPrompt: boolean; isIdle: boolean }> {
    const [{ name, hasKeys, children }, first] = await Promise.all([
      readShell(pty.pid, flow.end),
      prompt?.shell,
    ]);
    // After `exec`, another program runs in the shell's process, so the name is compared too.
    const isAtPrompt = hasKeys && (!first || name === first.name);
    // Some shells start programs of their own, for example to draw the prompt. These were running before the user's
    // first command, so they don't count as the user's jobs.
    const hasJobs = first !== undefined && children.some((child) => !first.children.includes(child));
    return { isAtPrompt, isIdle: isAtPrompt && !hasJobs };
  }

  resize(caller: Caller, id: number, cols: number, rows: number): void {
    try {
      if (isSize(cols) && isSize(rows)) this.own(caller, id)?.pty.resize(cols, rows);
    } catch {
      // The shell has just ended, which `onExit` reports.
    }
  }

  acknowledge(caller: Caller, id: number, chars: number): void {
    this.own(caller, id)?.flow.acknowledge(chars);
  }

  dispose(caller: Caller, id: number): void {
    const terminal = this.own(caller, id);
    if (terminal) void this.end(terminal);
  }

  /**
   * Ends the terminals whose project folder was deleted. If the folder just can't be read now, for example because its
   * drive sleeps, its terminals stay open.
   */
  async closeMissingProjects({ windowId }: Caller, look: KnownProjects["look"]): Promise<number[]> {
    const closed: number[] = [];
    for (const terminal of this.ofWindow(windowId)) {
      const { project } = terminal;
      if (!project || (await look(project)) !== false) continue;
      const failure = await stat(project.folder).catch(({ code }) => code);
      if (failure !== "ENOENT" && failure !== "ENOTDIR") continue;
      void this.end(terminal);
      closed.push(terminal.id);
    }
    return closed;
  }

  /** Counts the terminals that run a command, even if it's suspended or in the background. */
  async countBusy(): Promise<number> {
    const looks = await Promise.all([...this.running.values()].map((terminal) => this.look(terminal)));
    return looks.filter(({ isIdle }) => !isIdle).length;
  }

  async close(): Promise<void> {
    await Promise.all([...this.running.values()].map((terminal) => this.end(terminal)));
  }

  /**
   * Call this when the terminal's window was closed. Waits until no command runs in the terminal, and then ends it. If
   * the window is opened again before that, the terminal stays.
   */
  private async endWhenIdle(terminal: Terminal): Promise<void> {
    while (this.running.has(terminal.id) && !this.windows.isOpen(terminal.page.windowId)) {
      if ((await this.look(terminal)).isIdle) return this.end(terminal);
      await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS).unref());
    }
  }

  /** Asks the shell to end, so that it can save its history. After `KILL_AFTER_MS`, it's killed. */
  private async end({ id, pty, flow, ended }: Terminal): Promise<void> {
    this.running.delete(id);
    flow.sendTo();
    const signal = (name: string) => pty.kill(process.platform === "win32" ? undefined : name);
    signal("SIGHUP");
    const killing = setTimeout(() => signal("SIGKILL"), KILL_AFTER_MS);
    await ended;
    clearTimeout(killing);
  }

  private showIn(page: Caller, terminal: Terminal): string {
    terminal.page = page;
    return terminal.flow.sendTo((data) =>
      this.windows.send(page, "terminal:data", { id: terminal.id, data }),
    );
  }

  private ofWindow(windowId: string): Terminal[] {
    return [...this.running.values()].filter(({ page }) => page.windowId === windowId);
  }

  private own({ windowId }: Caller, id: number): Terminal | undefined {
    const terminal = this.running.get(id);
    return terminal?.page.windowId === windowId ? terminal : undefined;
  }
}
