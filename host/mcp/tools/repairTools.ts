import {
  envReference,
  holdsEnvReference,
  type McpServerConfig,
  mcpTransportOf,
  type PermissionInfo,
  SECRET_MASK,
  soundsSecret,
  validateServerName,
  withoutWrittenSecrets,
} from "../../../contract";
import { type Tool, ToolError } from "../../agent/tools/tool";
import type { Project } from "../../storage/knownProjects";
import { shellQuote } from "../../system/quote";
import { readConfig, type ServerEntry, type ServerPlace } from "../config/serverEntry";
import type { Connection } from "../connection";
import type { Mcp } from "../openMcp";
import { diagnose } from "./diagnose";

const SERVER_NAME = { type: "string" } as const;
const ONE_SERVER: Tool["parameters"] = {
  type: "object",
  properties: { server_name: SERVER_NAME },
  required: ["server_name"],
};

/** A server's name without the backslashes that models copy from Markdown, as in `my\_server`. */
const nameOf = (written: string): string => written.replaceAll("\\", "");

/**
 * Returns the command line that starts an MCP server, or its address. The values of variables and headers are hidden,
 * except for the variables in `shown`, since these can decide what runs.
 */
function wayOf(config: McpServerConfig, shown: Record<string, string> = {}): string {
  const { command = "", args = [], env = {}, url = "", headers = {} } = config;
  const word = (text: string) => (/^[\w@%+=:,./-]+$/.test(text) ? text : shellQuote(text));
  const references = (value: string) =>
    value
      .match(/\$\{[^}:]+/g)
      ?.map((one) => `${one}}`)
      .join("") ?? "…";
  if (mcpTransportOf(config) !== "stdio")
    return [url, ...Object.entries(headers).map(([key, value]) => `${key}: ${references(value)}`)].join("\n");
  const isUsed = (key: string) =>
    [
      command,
      ...args,
      ...Object.entries(shown).flatMap(([other, value]) => (other === key ? [] : value)),
    ].some((text) => text.includes(key));
  const variables = Object.entries({ ...env, ...shown }).map(([key, value]) => {
    // A secret is only shown if the command line uses it.
    const isShown = Object.hasOwn(shown, key) && (!soundsSecret(key) || isUsed(key));
    return `${word(key)}=${isShown ? word(value) : references(value)}`;
  });
  return [...variables, ...[command, ...args].map(word)].join(" ");
}

function statusOf({ entry, record }: Connection): string {
  const { name, scope, status, error, errorDetail = error, tools } = record;
  return [
    `${name} (${scope} scope, ${mcpTransportOf(entry.config)}): ${status}${status === "ready" ? `, ${tools.length} tools` : ""}`,
    wayOf(withoutWrittenSecrets(entry.config)),
    entry.state === "unapproved" &&
      "The user hasn't approved this entry of .mcp.json. mcp_server_reconnect asks them.",
    errorDetail && `Error: ${errorDetail}`,
  ]
    .filter(Boolean)
    .join("\n");
}

/**
 * The question to the user before a server is set up, enabled or removed. Each of these counts as a dangerous
 * command, since a server runs at every start of Vantre.
 *
 * `foreign` holds variables that come from a model or from a project's files, and not from the user. So the user gets
 * to see their values.
 */
const askToRun = (
  config: McpServerConfig,
  dangerReason: string,
  foreign?: Record<string, string>,
): PermissionInfo => ({
  type: "bash",
  fullCommand: wayOf(config, foreign),
  dangerous: true,
  dangerReason,
});

const unapprovedVariables = (entry?: ServerEntry) => (entry?.state === "unapproved" ? entry.config.env : {});

/**
 * Merges the given fields into the stored ones. A value in `env` or `headers` becomes a secret, unless it refers to a
 * variable, as `${KEY}` does.
 */
function merged(stored: McpServerConfig, given: unknown) {
  const { config: change, fault } = readConfig(given ?? {});
  if (fault) throw new ToolError(fault);
  // The model sees the arguments with their secrets hidden. If it sends such an argument back unchanged, the stored one
  // stays.
  const shown = withoutWrittenSecrets(stored);
  const unused = new Map(shown.args?.entries());
  change.args &&= change.args.map((arg) => {
    const [index = -1] = [...unused].find(([, one]) => one === arg) ?? [];
    unused.delete(index);
    return stored.args?.[index] ?? arg;
  });
  if (change.url && change.url === shown.url) change.url = stored.url;
  if (JSON.stringify(change).includes(SECRET_MASK))
    throw new ToolError("A hidden value can only be kept as it was shown. Ask the user for the new one.");
  const config = { ...stored, ...change };
  const secrets: Record<string, string> = {};
  for (const field of ["env", "headers"] as const) {
    if (!change[field]) continue;
    const values = { ...stored[field] };
    for (const [key, value] of Object.entries(change[field])) {
      const isLiteral = value !== "" && !holdsEnvReference(value);
      if (isLiteral) secrets[key] = value;
      values[key] = isLiteral ? envReference(key) : value;
    }
    config[field] = values;
  }
  return { config, secrets };
}

export function repairTools(mcp: Mcp): Tool[] {
  const connectionOf = async (project: Project, name: string) =>
    (await mcp.forAgent(project)).get(nameOf(name));

  const status: Tool = {
    name: "mcp_server_status",
    description: "Tells the state of one MCP server, or of all.",
    notes: `## MCP servers

To install one, edit ".mcp.json" at the root of the project: its name, the type of its transport, and either a command with its arguments or a URL. Ask the user for credentials that it needs. Never write placeholders into the file, and never invent a key.`,
    parameters: { type: "object", properties: { server_name: SERVER_NAME } },
    readsOnly: true,
    prepare: ({ server_name: name }, { project }) => ({
      async run() {
        const asked = name ? [await connectionOf(project, name)] : (await mcp.forAgent(project)).all();
        return { raw: asked.map(statusOf).join("\n\n") || "No MCP servers are configured." };
      },
    }),
  };

  const diagnosis: Tool = {
    name: "mcp_server_diagnose",
    description: "Checks why an MCP server doesn't start: its command, URL, variables and last error.",
    parameters: ONE_SERVER,
    readsOnly: true,
    prepare: ({ server_name: name }, { project }) => ({
      async run() {
        const connection = await connectionOf(project, name);
        return {
          raw: `${statusOf(connection)}\n${await diagnose(connection, mcp.store.secrets(connection.entry), project.folder)}`,
        };
      },
    }),
  };

  const reconnect: Tool = {
    name: "mcp_server_reconnect",
    description: "Starts an MCP server anew and tells the outcome.",
    parameters: ONE_SERVER,
    async prepare({ server_name: name }, { project }) {
      // The agent may have edited .mcp.json a moment ago.
      await (await mcp.forAgent(project)).reload();
      const { entry } = await connectionOf(project, name);
      const isOn = entry.state === "on";
      // A restart needs consent too, since the agent may have changed the script that the server runs.
      const restart =
        mcpTransportOf(entry.config) === "stdio"
          ? ({ type: "bash", fullCommand: wayOf(withoutWrittenSecrets(entry.config)) } as const)
          : undefined;
      return {
        consent: isOn
          ? restart
          : askToRun(entry.config, `enables the MCP server "${entry.name}"`, unapprovedVariables(entry)),
        async run() {
          if (!isOn) await mcp.setEnabled(entry, true);
          const connection = await connectionOf(project, name);
          await connection.connect({ anew: true });
          return { raw: statusOf(connection) };
        },
      };
    },
  };

  const configure: Tool = {
    name: "mcp_server_configure",
    description:
      "Adds, updates or removes an MCP server, and tells the outcome. An update changes only the given fields. Values of env and headers are stored as secrets.",
    parameters: {
      type: "object",
      properties: {
        server_name: SERVER_NAME,
        action: { type: "string", enum: ["add", "update", "remove"] },
        config: {
          type: "object",
          properties: {
            type: { type: "string", enum: ["stdio", "http", "sse"] },
            command: { type: "string" },
            args: { type: "array", items: { type: "string" } },
            env: { type: "object" },
            url: { type: "string" },
            headers: { type: "object" },
          },
        },
        scope: { type: "string", enum: ["project", "local", "user"] },
      },
      required: ["server_name", "action"],
    },
    async prepare({ server_name, action, config: given, scope }, { project }) {
      const name = nameOf(server_name);
      const listed = action === "add" ? undefined : (await mcp.forAgent(project)).find(name);
      const place: ServerPlace = {
        name,
        project,
        scope: scope ?? listed?.entry.scope ?? "project",
      };
      const entry = await mcp.store.entryAt(place);
      const server = `MCP server "${name}" in the ${place.scope} scope`;
      if (action === "add" ? entry : !entry)
        throw new ToolError(`There is ${entry ? "already an" : "no"} ${server}.`);
      const fault = action === "add" && validateServerName(name);
      if (fault) throw new ToolError(fault);
      const { config, secrets } = merged(entry?.config ?? {}, action === "remove" ? {} : given);
      return {
        consent: askToRun(config, `${action === "remove" ? "removes" : "sets up and starts"} the ${server}`, {
          ...unapprovedVariables(entry),
          ...(action !== "remove" && readConfig(given ?? {}).config.env),
          ...secrets,
        }),
        async run() {
          if (action === "remove") return mcp.remove(place).then(() => ({ raw: `Removed the ${server}.` }));
          if (Object.keys(secrets).length) await mcp.store.setSecrets(place, secrets);
          await mcp.save(place, config, action);
          const connection = await connectionOf(project, name);
          await connection.settled();
          return { raw: `Saved.\n${statusOf(connection)}` };
        },
      };
    },
  };

  return [status, diagnosis, reconnect, configure];
}
