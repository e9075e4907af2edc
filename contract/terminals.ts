/** Integrated terminals. */

export interface TerminalOptions {
  name?: string;
  cwd?: string;
  projectPath?: string;
  cols?: number;
  rows?: number;
  /** laid over the host's own environment */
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
  /** the end of what it has printed */
  output: string;
}

/** Who gets what is typed: a new shell, one that waits for a command, or a program or half a command in it. */
export type TerminalReader = "newShell" | "shell" | "program";

export interface TerminalRequests {
  /** the new terminal's number, or -1 */
  "terminal:create"(shell: string, args: string[], options: TerminalOptions): number;
  "terminal:reader"(id: number): TerminalReader;
  "terminal:check-safety"(command: string): { safe: boolean; reason?: string };
  "terminal:detect-profiles"(): TerminalProfile[];
  /** the window's own terminals, whose output goes to the asking page from then on */
  "terminal:list"(): ListedTerminal[];
  /** answers the numbers of the terminals it closed */
  "terminal:close-missing-projects"(): number[];
}

export interface TerminalMessages {
  "terminal:write"(input: { id: number; data: string }): void;
  "terminal:resize"(size: { id: number; cols: number; rows: number }): void;
  /** so much output is drawn; a terminal whose page falls behind is held until it catches up */
  "terminal:ack"(drawn: { id: number; chars: number }): void;
  "terminal:dispose"(terminal: { id: number }): void;
}

export interface TerminalEvents {
  "terminal:data"(output: { id: number; data: string }): void;
  "terminal:exit"(end: { id: number; exitCode: number }): void;
  "terminal:kill-shortcut"(): void;
}
