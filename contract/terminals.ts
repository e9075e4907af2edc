export interface TerminalOptions {
  name?: string;
  cwd?: string;
  projectPath?: string;
  cols?: number;
  rows?: number;
  /** added to the host's own environment */
  env?: Record<string, string>;
}

/** A shell that a terminal can be started with. */
export interface TerminalProfile {
  id: string;
  name: string;
  path: string;
  icon: string;
  source: "detected" | "user";
  args?: string[];
  env?: Record<string, string> | null;
}

export interface ListedTerminal {
  id: number;
  shell: string;
  running: boolean;
  projectPath?: string;
  /** the end of the terminal's output */
  output: string;
}

/**
 * What receives typed text: a new shell, a shell that waits for a command, one that waits outside the project's folder,
 * or a running program or half-typed command.
 */
export type TerminalReader = "newShell" | "shell" | "elsewhere" | "program";

export interface TerminalRequests {
  /** returns the new terminal's number, or -1 */
  "terminal:create"(shell: string, args: string[], options: TerminalOptions): number;
  "terminal:reader"(id: number): TerminalReader;
  "terminal:check-safety"(command: string): { safe: boolean; reason?: string };
  "terminal:detect-profiles"(): TerminalProfile[];
  /** the window's own terminals; their output goes to the calling page from now on */
  "terminal:list"(): ListedTerminal[];
  /** returns the numbers of the closed terminals */
  "terminal:close-missing-projects"(): number[];
}

export interface TerminalMessages {
  "terminal:write"(input: { id: number; data: string }): void;
  "terminal:resize"(size: { id: number; cols: number; rows: number }): void;
  /** this much output was drawn; the host pauses a terminal until its page has caught up */
  "terminal:ack"(drawn: { id: number; chars: number }): void;
  "terminal:dispose"(terminal: { id: number }): void;
}

export interface TerminalEvents {
  "terminal:data"(output: { id: number; data: string }): void;
  "terminal:exit"(end: { id: number; exitCode: number }): void;
  "terminal:kill-shortcut"(): void;
}
