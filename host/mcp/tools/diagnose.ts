/*
 * Builds a three-line report on an MCP server: whether its command or URL can be found, which
 * variables are missing, and what to do next. The configuration is filled with secrets first, then
 * the command is looked up or the URL requested. The suggestion comes from the connection's
 * recorded status and error, not from these checks.
 */
import { resolve } from "node:path";
import type { McpServer, McpServerConfig } from "../../../contract";
import { hostFetch } from "../../network/hostFetch";
import { findProgram } from "../../system/findProgram";
import { fillConfig } from "../config/fillConfig";
import type { Connection } from "../connection";

const REACH_MS = 5000;

/**
 * A command with a slash or backslash is a path relative to `cwd`: `./run.sh` in `/work` becomes
 * `/work/run.sh`. A bare `node` is passed on as it is. The server's own `env` wins over the
 * host's, so a PATH set there counts.
 */
const findCommand = ({ command = "", env }: McpServerConfig, cwd: string): string | null =>
  findProgram([/[/\\]/.test(command) ? resolve(cwd, command) : command], { ...process.env, ...env });

async function reach(url: string): Promise<string> {
  try {
    // Whatever status comes back counts as reachable, even a 405 from a server that takes no HEAD.
    // A request that fails or takes over five seconds ends in the `catch` and gives "no".
    const answer = await hostFetch(url, { method: "HEAD", signal: AbortSignal.timeout(REACH_MS) });
    return `yes (HTTP ${answer.status} to a plain request)`;
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException;
    return `no (${message || code})`;
  }
}

/**
 * The first matching pattern wins, so the order matters: "401: sign in again" gets the advice to
 * re-authenticate, not the one about a refused key. `E404` is caught by the package entry; the
 * later `\b40[45]\b` wouldn't match it, as there's no word boundary after the E.
 */
const SUGGESTIONS: [RegExp, string][] = [
  [/Unknown transport type/, 'Set "type" to "stdio", "http" or "sse".'],
  [
    /No secret or environment variable/,
    "Ask the user for the missing values, then give them in env or headers.",
  ],
  [/Command not found/, "Install the command, or give its full path."],
  [
    /E404|Cannot find (module|package)|No module named/,
    "Check the name of the package or the path of the script.",
  ],
  [/EACCES/, "The command isn't executable."],
  [/sign[- ]in/i, 'Ask the user to click "Re-authenticate" on the server\'s card in Settings → MCP.'],
  [/\b40[13]\b|unauthori[sz]ed|forbidden/i, "The server refuses the key. Ask the user for a valid one."],
  [
    /ECONNREFUSED|ENOTFOUND|ETIMEDOUT/,
    "Nothing answers at that address. Check the URL, and that the server runs.",
  ],
  [/\b40[45]\b|Cannot POST/, 'Check the path of the URL, and try the other transport ("http" or "sse").'],
  [/didn't answer/, "The program runs but doesn't speak MCP on stdio. It may lack an argument."],
];

function suggestionFor({ status, error = "", errorDetail = error }: McpServer): string {
  if (status === "ready") return "None: the server works.";
  if (status !== "error") return "Call mcp_server_reconnect.";
  return (
    SUGGESTIONS.find(([pattern]) => pattern.test(errorDetail))?.[1] ??
    "Compare the error with the server's documentation."
  );
}

/**
 * Finds out why an MCP server doesn't work, without starting it. Returns a report for the agent that tries to repair
 * the server.
 */
export async function diagnose(
  { entry, record }: Connection,
  secrets: Record<string, string>,
  cwd: string,
): Promise<string> {
  // A server that the user hasn't approved may come from a stranger. The check would send a request to the server's
  // URL, which can contain this computer's environment variables, and so secrets.
  if (entry.state === "unapproved") return "Nothing is checked before that.";
  const { config, missing, maskFailure } = fillConfig(entry, secrets);
  const way =
    config.type === "stdio"
      ? `Command on PATH: ${(config.command && findCommand(config, cwd)) || "no"}`
      : `URL reachable: ${await reach(config.url ?? "")}`;
  // The whole report is masked, since the command's path and the message of a failed request come
  // from the filled configuration.
  return maskFailure(
    [way, `Missing variables: ${missing.join(", ") || "none"}`, `Suggestion: ${suggestionFor(record)}`].join(
      "\n",
    ),
  );
}
