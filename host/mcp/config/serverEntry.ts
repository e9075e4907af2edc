import { createHash } from "node:crypto";
import {
  argumentsIn,
  isRecord,
  MCP_FIELDS_ELSEWHERE,
  type McpOwnScope,
  type McpServerConfig,
} from "../../../contract";
import type { Project } from "../../storage/knownProjects";

export interface ServerPlace {
  name: string;
  scope: McpOwnScope;
  /** null for a window of Vantre that shows no project */
  project: Project | null;
}

/** An MCP server that is listed in the settings of the user or of a project. */
export interface ServerEntry extends ServerPlace {
  config: McpServerConfig;
  fault?: string;
  /** a hash of the whole stored entry; the user's approval is valid only for this hash */
  hash: string;
  /** "unapproved": the entry is in the project's folder, and the user hasn't approved it in its present form */
  state: "on" | "off" | "unapproved";
}

export const hashOf = (stored: unknown): string =>
  createHash("sha256")
    .update(JSON.stringify(stored) ?? "")
    .digest("hex");

const isPlain = (value: unknown) => ["string", "number", "boolean"].includes(typeof value);
const isListOfTexts = (value: unknown): value is unknown[] => Array.isArray(value) && value.every(isPlain);

/**
 * Reads the fields that Vantre knows from a stored entry, which can contain anything. `fault` says what is wrong with
 * these fields.
 */
export function readConfig(stored: unknown): Pick<ServerEntry, "config" | "fault"> {
  if (!isRecord(stored)) return { config: {}, fault: "The entry must be an object." };
  const config: McpServerConfig = {};
  let fault: string | undefined;
  for (const [name, value] of Object.entries(stored)) {
    const field = MCP_FIELDS_ELSEWHERE[name] ?? name;
    if (value === null || value === undefined || (field !== name && field in stored)) continue;
    if (field === "type" || field === "command" || field === "url" || field === "displayName") {
      if (typeof value === "string") config[field] = value;
      else if (field !== "command" || !isListOfTexts(value)) fault = `"${name}" must be a text.`;
    } else if (field === "args") {
      if (isListOfTexts(value)) config.args = value.map(String);
      else fault = '"args" must be a list of texts.';
    } else if (field === "env" || field === "headers") {
      if (isRecord(value) && Object.values(value).every(isPlain))
        config[field] = Object.fromEntries(Object.entries(value).map(([key, text]) => [key, String(text)]));
      else fault = `"${field}" must be an object of texts.`;
    }
  }
  const [command, ...args] = commandLineOf(stored.command);
  if (command) Object.assign(config, { command, args: [...args, ...(config.args ?? [])] });
  return { config, fault };
}

/**
 * A stored `command` should be a program's path, but it may also be a whole command line or a list of words. Returns
 * the words of such a line or list. Returns an empty list for a path, since the spaces in a path don't separate words.
 */
function commandLineOf(command: unknown): string[] {
  if (isListOfTexts(command)) return command.map(String);
  return typeof command === "string" && /^[\w.-]+\s/.test(command.trim()) ? argumentsIn(command) : [];
}

/** Replaces the fields of a stored entry that say how to start or reach its server, and keeps all others. */
export function withConfig(stored: unknown, config: McpServerConfig): Record<string, unknown> {
  const ours = ["type", "command", "args", "env", "url", "headers", ...Object.keys(MCP_FIELDS_ELSEWHERE)];
  const others = Object.entries(isRecord(stored) ? stored : {}).filter(([field]) => !ours.includes(field));
  return JSON.parse(JSON.stringify({ ...readConfig(config).config, ...Object.fromEntries(others) }));
}
