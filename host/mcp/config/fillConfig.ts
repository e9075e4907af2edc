import {
  loginsIn,
  type McpServerConfig,
  masking,
  mcpTransportOf,
  secretsWrittenIn,
  soundsSecret,
} from "../../../contract";
import type { ServerEntry } from "./serverEntry";

/**
 * Finds `${KEY}` and `${KEY:-default}`. Also finds `${env:KEY}` and `${input:KEY}`, which people copy from the settings
 * of other programs.
 */
const REFERENCE = /\$\{(?:env:|input:)?([^}:]+)(?::-([^}]*))?\}/g;
/**
 * A password or key may be written directly in a server's arguments or address. It's hidden in the server's responses
 * only if it has at least this many characters. Anything shorter may be a plain word, such as the value of
 * `--auth-type`.
 */
const SHORTEST_KEY = 12;

export interface FilledConfig {
  config: McpServerConfig;
  /** the references without a value */
  missing: string[];
  /** for error messages: hides all of the server's secrets */
  maskFailure(text: string): string;
  /**
   * for a server's responses: hides only the secrets that look like passwords or keys. Users also store folders and
   * plain words as secrets, and a response may need to contain these.
   */
  maskAnswer(text: string): string;
}

/**
 * Completes the configuration of an MCP server. Replaces `${KEY}` with the secret or environment variable of this name,
 * and `${workspaceFolder}` with the project's folder. In `${KEY:-default}`, `default` is used if `KEY` has no value.
 */
export function fillConfig(
  { config, project }: Pick<ServerEntry, "config" | "project">,
  secrets: Record<string, string>,
  variables = process.env,
): FilledConfig {
  // `variables` mustn't be copied. On Windows, `process.env` ignores the case of names, but a copy of it
  // doesn't.
  const variable = (key: string) => (key === "workspaceFolder" ? project?.folder : variables[key]);
  const filledSecrets = new Map(Object.entries(secrets));
  const lookUp = (key: string) => filledSecrets.get(key) ?? variable(key);
  const missing = new Set<string>();
  const used = Object.entries(secrets);
  // A secret may itself contain references, such as `Bearer ${TOKEN}`. If `TOKEN` has no value, the text stays as it
  // is, since `${TOKEN}` may be part of a password.
  for (const [key, value] of Object.entries(secrets))
    filledSecrets.set(
      key,
      value.replace(
        REFERENCE,
        (whole, inner: string) => (inner === key ? variable(inner) : lookUp(inner)) ?? whole,
      ),
    );
  const fill = (text: string) =>
    text.replace(REFERENCE, (_, key: string, fallback?: string) => {
      const value = lookUp(key) || (fallback ?? lookUp(key));
      if (value === undefined) missing.add(key);
      else used.push([key, value]);
      return value ?? "";
    });
  const fillAll = (record: Record<string, string> = {}) => {
    const filled = Object.entries(record).map(([key, value]): [string, string] => [key, fill(value)]);
    used.push(...filled);
    return Object.fromEntries(filled);
  };
  const type = mcpTransportOf(config);
  const filled =
    type === "stdio"
      ? { command: fill(config.command ?? ""), args: config.args?.map(fill), env: fillAll(config.env) }
      : { url: fill(config.url ?? ""), headers: fillAll(config.headers) };
  const sensitive = used
    .filter(([key, value]) => soundsSecret(key) || loginsIn(value).length)
    .flatMap(([, value]) => [value, ...loginsIn(value)]);
  const written = secretsWrittenIn(filled);
  return {
    config: { type, ...filled },
    missing: [...missing],
    maskFailure: masking([...sensitive, ...written, ...Object.values(secrets)]),
    maskAnswer: masking([...sensitive, ...written.filter(({ length }) => length >= SHORTEST_KEY)]),
  };
}

export function faultOf(
  { fault }: Pick<ServerEntry, "fault">,
  { config, missing }: FilledConfig,
): string | undefined {
  if (fault) return fault;
  if (!["stdio", "http", "sse"].includes(config.type ?? "")) return `Unknown transport type: ${config.type}`;
  if (missing.length)
    return `No secret or environment variable is set for ${missing.join(", ")}. "Edit" takes the value.`;
  if (config.type === "stdio" && !config.command) return "The entry names no command.";
}
