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

export interface TerminalProfile {
  id?: string;
  name: string;
  path: string;
  args?: string[];
  [field: string]: unknown;
}

export interface TerminalRequests {
  /** the new terminal's number, or -1 */
  "terminal:create"(shell: string, args: string[], options: TerminalOptions): number;
  "terminal:check-safety"(command: string): { safe: boolean; reason?: string };
  "terminal:detect-profiles"(): TerminalProfile[];
  "terminal:list"(): { id: number; shell: string; running: boolean; [field: string]: unknown }[];
  /** answers the numbers of the terminals it closed */
  "terminal:close-missing-projects"(): number[];
}

export interface TerminalMessages {
  "terminal:write"(input: { id: number; data: string }): void;
  "terminal:resize"(size: { id: number; cols: number; rows: number }): void;
  "terminal:dispose"(terminal: { id: number }): void;
}

export interface TerminalEvents {
  "terminal:data"(output: { id: number; data: string }): void;
  "terminal:exit"(end: { id: number; exitCode: number }): void;
  "terminal:kill-shortcut"(): void;
}
