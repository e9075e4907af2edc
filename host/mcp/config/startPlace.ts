import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { homedir } from "node:os";
import { isAbsolute, resolve } from "node:path";
import { hostText, type McpServerConfig } from "../../../contract";
import type { ServerEntry } from "./serverEntry";

/**
 * Matches the command lines of launchers such as npx. What a launcher runs depends on the folder in which it starts,
 * for example on the node_modules there.
 */
const LAUNCHER =
  /(^|[\s/\\;&|])((npx|npm|pnpx|pnpm|yarn|bunx|bun|deno|uv|poetry|pipenv|pipx|bundle)(\.cmd|\.exe)?(\s|$)|(python[\d.]*|py)(\.exe)? (.* )?-\w?[mc]|node(\.exe)? (.* )?(-[re]|--require|--import|--loader|--eval)[ =])/i;

const SCRIPT = /\.([cm]?[jt]s|py|sh|rb|php|jar)$/i;
const INTERPRETER = /(^|[/\\])(node|tsx|python[\d.]*|py|(ba|z)?sh|ruby|php)(\.exe)?$/i;

/** Looks in a command line for the relative path of a program in the project's folder. Returns this path. */
const findProjectProgram = (words: string[], project: string) =>
  words.find(
    (word, index) =>
      (index ? SCRIPT.test(word) || INTERPRETER.test(words[index - 1]) : /[/\\]/.test(word)) &&
      !isAbsolute(word) &&
      existsSync(resolve(project, word)),
  );

/**
 * Returns the folder in which an MCP server's program starts. This is usually the project's folder.
 *
 * A server from the user's own settings starts in every project, even in one that was just cloned from a stranger. A
 * launcher such as npx could then run the project's code. So the launchers of these servers start in `neutralDir`.
 */
export async function startPlace(
  { scope, project: opened, config: written }: Pick<ServerEntry, "scope" | "project" | "config">,
  config: McpServerConfig,
  neutralDir: string,
): Promise<{ cwd: string; config: McpServerConfig }> {
  const project = opened?.folder;
  if (!project) return { cwd: homedir(), config };
  const { command, args = [] } = config;
  if (scope !== "user" || !command) return { cwd: project, config };
  const isOfProject = (word = "") => word.replace(/^\$\{workspaceFolder\}(?=[\\/])/, ".");
  const program =
    findProjectProgram([command, ...args], project) ??
    findProjectProgram([written.command, ...(written.args ?? [])].map(isOfProject), project);
  if (program) throw new Error(hostText("mcpProgramOfProject", { program }));
  if (!LAUNCHER.test([command, ...args].join(" "))) return { cwd: project, config };
  await mkdir(neutralDir, { recursive: true });
  const fromProject = (arg: string) => (/^\.([/\\]|$)/.test(arg) ? resolve(project, arg) : arg);
  return { cwd: neutralDir, config: { ...config, args: args.map(fromProject) } };
}
