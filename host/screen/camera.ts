import { runToEnd } from "../system/spawn";

export interface ScreenWindow {
  /** the system's number for the window */
  id: string;
  title: string;
}

/** Takes pictures of the screen with the system's own programs. */
export interface Camera {
  /** lists the open windows of all programs; the list is empty if only the whole screen can be captured */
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
