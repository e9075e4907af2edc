import * as node from "node:child_process";
import { randomUUID } from "node:crypto";
import { isAbsolute, resolve } from "node:path";
import { promisify } from "node:util";
import { findProgram, pathFolders } from "./findProgram";
import { library } from "./library";

const isWindows = process.platform === "win32";

type Options = Pick<node.SpawnOptions, "cwd" | "detached" | "env" | "shell">;

/**
 * Finds the program to start. The working folder isn't searched, since it can be a stranger's project with a program of
 * that name.
 */
function locate<Its extends Options>(
  command: string,
  args: readonly string[] = [],
  options = {} as Its,
): [string, readonly string[], Its] {
  // Linux finds programs as `findProgram` does, unless the PATH has relative folders.
  if (options.shell || (process.platform === "linux" && pathFolders(options.env).every(isAbsolute)))
    return [command, args, options];
  const isPath = /[/\\]/.test(command);
  const named = isPath ? resolve(String(options.cwd ?? "."), command) : command;
  // A missing program is given a path that can't exist, so that the start fails with the usual error.
  const file = findProgram([named], options.env) ?? (isPath ? command : resolve("/", randomUUID(), command));
  if (!isWindows) return [file, args, options];
  // Windows would show a console window for each program, so this window is hidden. Programs that are started
  // `detached` mostly have windows of their own, which must stay visible.
  const isHidden = !options.detached;
  if (!/\.(bat|cmd)$/i.test(file)) return [file, args, { windowsHide: isHidden, ...options }];
  const line = library("cross-spawn")._parse(file, args);
  // The file is a script, which can start other programs. With this variable, Windows doesn't look for them in the
  // working folder either.
  const env = { ...(options.env ?? process.env), NoDefaultCurrentDirectoryInExePath: "1" };
  return [line.command, line.args, { windowsHide: isHidden, ...options, ...line.options, env }];
}

export const spawn = ((command: string, args: string[], options: node.SpawnOptions) =>
  node.spawn(...locate(command, args, options))) as typeof node.spawn;

export const runToEnd = ((command: string, args: string[], options: node.ExecFileOptions) =>
  promisify(node.execFile)(...locate(command, args, options))) as typeof node.execFile.__promisify__;

export const { fork } = node;
