import { runToEnd } from "../system/spawn";

export interface ScreenWindow {
  /** a number, as the system knows the window */
  id: string;
  title: string;
}

/** The system's own programs for pictures of the screen. */
export interface Camera {
  /** empty where single windows can't be taken */
  windows(): Promise<ScreenWindow[]>;
  /** writes a JPEG or PNG of a window, or of the whole screen */
  capture(file: string, windowId?: string): Promise<unknown>;
}

export async function runProgram(
  program: string,
  args: string[],
  env?: Record<string, string>,
): Promise<string> {
  const options = { env: { ...process.env, ...env }, timeout: 20_000, maxBuffer: 2 ** 24 };
  return (await runToEnd(program, args, options)).stdout;
}
