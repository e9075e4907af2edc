import { execFile, spawn } from "node:child_process";
import { once } from "node:events";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";

export type Desktop = Awaited<ReturnType<typeof openDesktop>>;

/** An X server with a terminal in front, which keeps what is typed into it. Needs xvfb, xterm and xdotool. */
export async function openDesktop(folder: string) {
  const server = spawn("Xvfb", ["-displayfd", "1", "-nolisten", "tcp", "-noreset"], {
    stdio: ["ignore", "pipe", "ignore"],
  });
  const [number] = await once(server.stdout, "data");
  const variables = { DISPLAY: `:${String(number).trim()}`, WAYLAND_DISPLAY: "", XDG_SESSION_TYPE: "x11" };
  const env = { ...process.env, ...variables, LC_ALL: "C.UTF-8" };
  const run = async (program: string, ...args: string[]) =>
    (await promisify(execFile)(program, args, { env })).stdout;
  const file = join(folder, "typed.txt");
  const terminal = spawn("xterm", ["-e", "sh", "-c", 'stty -icanon; exec cat > "$0"', file], {
    env,
    stdio: "ignore",
  });
  // Without a window manager, keys go to the window under the pointer.
  await run("xdotool", "search", "--sync", "--onlyvisible", "--class", "xterm", "mousemove", "50", "50");
  return {
    variables,
    env,
    run,
    typed: () => readFile(file, "utf8").catch(() => ""),
    close() {
      terminal.kill();
      server.kill();
    },
  };
}
