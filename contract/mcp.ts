/** MCP servers: programs and services that give the agent further tools, resources and prompts. */

export type McpTransport = "stdio" | "http" | "sse";

/** As stored, with `${KEY}` for a secret of the server or an environment variable. */
export interface McpServerConfig {
  /** a file edited by hand can have any word here */
  type?: McpTransport | (string & {});
  command?: string;
  args?: string[];
  env?: Record<string, string>;
  url?: string;
  headers?: Record<string, string>;
  displayName?: string;
}

/** Other programs' names for fields of an entry. People copy entries from those programs. */
export const MCP_FIELDS_ELSEWHERE: Record<string, keyof McpServerConfig | undefined> = {
  transport: "type",
  transportType: "type",
  serverUrl: "url",
  httpUrl: "url",
};

/** Names of the transports in other programs and in the protocol itself, in lower case and without punctuation. */
const TRANSPORT_NAMES: Record<string, McpTransport | undefined> = {
  stdio: "stdio",
  local: "stdio",
  http: "http",
  streamablehttp: "http",
  httpstream: "http",
  remote: "http",
  sse: "sse",
};

/** Returns an unknown `type` unchanged. */
export function mcpTransportOf({ type, url, command }: McpServerConfig): string {
  if (type) return TRANSPORT_NAMES[type.toLowerCase().replace(/[^a-z]/g, "")] ?? type;
  if (!url || command) return "stdio";
  // By convention, the address of a server with the older transport ends in "/sse".
  return /\/sse\/?($|\?)/.test(url) ? "sse" : "http";
}

/**
 * Where a server is set up: "project" in the project's .mcp.json, "local" by this user for one project, "user" by this
 * user for all projects. "default" is built in.
 */
type McpScope = "project" | "local" | "user" | "default";
export type McpOwnScope = Exclude<McpScope, "default">;

export type McpServerStatus =
  "ready" | "connecting" | "initializing" | "authenticating" | "error" | "disabled" | "disconnected";

export interface McpTool {
  name: string;
  description?: string;
}

export interface McpResource {
  name: string;
  uri: string;
  description?: string;
}

interface McpPrompt {
  name: string;
  description?: string;
  arguments?: { name: string; required?: boolean }[];
}

export type OfServer<Item> = Item & { serverName: string };

export interface McpServer {
  name: string;
  config: McpServerConfig;
  scope: McpScope;
  status: McpServerStatus;
  error?: string;
  /** the full error text, if it says more than `error` */
  errorDetail?: string;
  authError?: string;
  requiresAuth?: boolean;
  serverInfo?: { name: string; version: string };
  instructions?: string;
  tools: McpTool[];
  resources: McpResource[];
  resourceTemplates: { name: string; uriTemplate: string }[];
  prompts: McpPrompt[];
}

export interface McpResourceContent {
  uri?: string;
  mimeType?: string;
  text?: string;
  /** base64 */
  blob?: string;
}

export type McpContent =
  | { type: "text"; text: string }
  | { type: "image" | "audio"; data: string; mimeType: string }
  | { type: "resource"; resource: McpResourceContent }
  | { type: "resource_link"; uri: string; name?: string };

export interface McpToolAnswer {
  content?: McpContent[];
  structuredContent?: unknown;
  isError?: boolean;
}

export interface McpPermissionRule {
  /** `mcp__*`, `mcp__server` or `mcp__server__tool` */
  pattern: string;
  action: "allow" | "deny";
}

export const ALL_MCP_TOOLS = "mcp__*";
export const mcpPattern = (server: string, tool?: string): string =>
  tool === undefined ? `mcp__${server}` : `mcp__${server}__${tool}`;

export interface McpSignInStatus {
  account: string | null;
  accounts: { email: string; isDefault?: boolean }[];
  expired?: boolean;
}

export interface McpDeviceCode {
  userCode: string;
  verificationUrl: string;
}

export interface McpRoot {
  path: string;
  name?: string;
}

const MCP_SERVER_NAME_PATTERN = /^[a-zA-Z0-9][a-zA-Z0-9._-]*$/;

/** Returns what is wrong with the name of a new server, if anything. */
export function validateServerName(name: string): string | undefined {
  if (!name) return "Server name is required.";
  if (name.length > 40) return "Server name must be 40 characters or fewer.";
  if (name.includes("__")) return "Server name must not contain double underscores (__).";
  if (/\s/.test(name)) return "Server name must not contain spaces.";
  if (!MCP_SERVER_NAME_PATTERN.test(name))
    return "Server name must start with a letter or number and contain only letters, numbers, dots, hyphens, or underscores.";
}

export const SECRET_MASK = "••••••••";
export const envReference = (key: string): string => `\${${key}}`;
/** Whether the whole value is one reference. */
export const isEnvReference = (value: string): boolean => /^\$\{[^}]+\}$/.test(value.trim());
/** Whether a value contains a reference, as in `Bearer ${TOKEN}`. */
export const holdsEnvReference = (value: string): boolean => /\$\{[^}]+\}/.test(value);

export interface McpRequests {
  "mcp:initialize"(project: string): void;
  "mcp:get-servers"(): Record<string, McpServer>;
  /** why the project's .mcp.json can't be read, or "" */
  "mcp:get-file-fault"(): string;
  /** with `scope`: the entry in that scope, even if another of the same name hides it */
  "mcp:get-server"(server: string, scope?: McpOwnScope): McpServer | null;
  /** resolves when the attempt has ended or waits for the user's sign-in */
  "mcp:connect-server"(server: string): McpServer;
  "mcp:disconnect-server"(server: string): void;
  "mcp:reconnect-server"(server: string): void;
  "mcp:refresh-server"(server: string): void;
  "mcp:enable-server"(server: string): void;
  "mcp:disable-server"(server: string): void;
  "mcp:add-server"(server: string, config: McpServerConfig, scope: McpOwnScope, project?: string): McpServer;
  "mcp:update-server"(server: string, config: McpServerConfig, scope: McpOwnScope, project?: string): void;
  "mcp:remove-server"(server: string, scope: McpOwnScope, project?: string): void;
  "mcp:trigger-sign-in"(server: string): Partial<McpDeviceCode> & { account?: string };
  "mcp:get-sign-in-status"(server: string): McpSignInStatus;
  "mcp:sign-out"(server: string): void;
  "mcp:cancel-auth"(server: string): void;
  "mcp:clear-auth-tokens"(server: string): void;
  "mcp:get-all-tools"(): OfServer<McpTool>[];
  "mcp:get-all-resources"(): OfServer<McpResource>[];
  "mcp:get-all-prompts"(): OfServer<McpPrompt>[];
  "mcp:call-tool"(server: string, tool: string, args: Record<string, unknown>): McpToolAnswer;
  "mcp:read-resource"(server: string, uri: string): McpResourceContent[];
  "mcp:get-prompt"(
    server: string,
    prompt: string,
    args: Record<string, string>,
  ): { messages: { content: McpContent }[] };
  "mcp:get-permissions"(): McpPermissionRule[];
  "mcp:set-permission"(pattern: string, action: McpPermissionRule["action"]): void;
  "mcp:remove-permission"(pattern: string): void;
  /** without `scope`, the secrets belong to the listed server of that name */
  "mcp:set-secrets"(
    server: string,
    secrets: Record<string, string>,
    keysToRemove?: string[],
    scope?: McpOwnScope,
  ): void;
  "mcp:get-secret-keys"(server: string): string[];
  "mcp:get-secrets"(server: string): Record<string, string>;
  "mcp:delete-secrets"(server: string): void;
  "mcp:get-roots"(): McpRoot[];
  "mcp:set-roots"(roots: McpRoot[]): void;
  "mcp:add-root"(path: string, name?: string): void;
  "mcp:remove-root"(path: string): void;
}

export interface McpEvents {
  "mcp:sign-in-changed"(server: string, status: Partial<McpSignInStatus>): void;
  "mcp:server-changed"(server: string, record: McpServer): void;
  "mcp:tools-changed"(): void;
  "mcp:resources-changed"(): void;
  "mcp:prompts-changed"(): void;
  "mcp:servers-changed"(servers: Record<string, McpServer>): void;
  "mcp:roots-changed"(roots: McpRoot[]): void;
  "mcp:reinitializing"(): void;
}
