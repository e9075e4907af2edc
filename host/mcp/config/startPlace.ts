import { mkdir } from "node:fs/promises";
import { homedir } from "node:os";
import { resolve } from "node:path";
import type { McpServerConfig } from "../../../contract";
import type { ServerPlace } from "./serverEntry";

/** These take what they run from their working folder first: its node_modules, .npmrc or Python modules. */
const LAUNCHER =
  /(^|[\s/])((npx|npm|pnpx|pnpm|yarn|bunx|bun|deno|uv|poetry|pipenv)(\s|$)|python[\d.]* (.* )?-[mc] )/;

/**
 * Where a server's program starts. A user's server starts with every project that is opened, so a launcher
 * is kept out of the project's folder: a clone could put its own code in the server's place.
 */
export async function startPlace(
  { scope, project }: ServerPlace,
  config: McpServerConfig,
  neutralDir: string,
): Promise<{ cwd: string; config: McpServerConfig }> {
  if (!project) return { cwd: homedir(), config };
  const { command, args = [] } = config;
  if (scope !== "user" || !LAUNCHER.test([command, ...args].join(" "))) return { cwd: project, config };
  await mkdir(neutralDir, { recursive: true });
  const fromProject = (arg: string) => (/^\.(\/|$)/.test(arg) ? resolve(project, arg) : arg);
  return { cwd: neutralDir, config: { ...config, args: args.map(fromProject) } };
}
