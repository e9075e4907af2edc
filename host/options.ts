import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { writtenPath } from "./disk/writtenPath";

export interface Options {
  /** a folder to open as the project, or a file to show in the editor */
  target?: string;
  dataDir: string;
  port?: number;
  openWindow: boolean;
}

export const USAGE = "Usage: npm start -- [folder or file] [--data-dir DIR] [--port N] [--no-window]";

/**
 * Reads the command line. Paths are relative to the folder where the user typed the command, which npm keeps in
 * INIT_CWD.
 */
export function readOptions(args: string[], env = process.env, cwd = process.cwd()): Options {
  const { values, positionals } = parseArgs({
    args,
    allowPositionals: true,
    options: {
      "data-dir": { type: "string" },
      port: { type: "string" },
      "no-window": { type: "boolean" },
    },
  });
  if (positionals.length > 1) throw new Error(`Only one folder or file can be opened at a start.`);
  const from = env.INIT_CWD ?? cwd;
  const port = values.port === undefined ? undefined : Number(values.port);
  if (port !== undefined && !(Number.isInteger(port) && port > 0 && port < 65536))
    throw new Error(`--port takes a number from 1 to 65535, not "${values.port}".`);
  return {
    target: positionals[0] === undefined ? undefined : writtenPath(from, positionals[0]),
    dataDir: values["data-dir"] ? resolve(from, values["data-dir"]) : defaultDataDir(env),
    port,
    openWindow: !values["no-window"],
  };
}

function defaultDataDir(env: NodeJS.ProcessEnv): string {
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support", "Vantre");
  if (process.platform === "win32")
    return join(env.APPDATA ?? join(homedir(), "AppData", "Roaming"), "Vantre");
  return join(env.XDG_DATA_HOME || join(homedir(), ".local", "share"), "vantre");
}
