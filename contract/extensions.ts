/** Skills, MCP servers and hooks. */

export interface Skill {
  /**
   * Not unique in a list: a skill that has `shadowedBy` shares its name with the one used in its
   * place. Requests such as "skill:get" and "skill:delete" take the name alone, so they can't say
   * which of the two is meant.
   */
  name: string;
  description?: string;
  /**
   * May be missing, which isn't the same as false, so a plain truth test treats an unset skill as
   * disabled. "skill:toggle" needs a definite boolean, and a scope with it.
   */
  enabled?: boolean;
  /** the skill of the same name that is used in its place */
  shadowedBy?: string;
  /** the user calls it, and never the model */
  disableModelInvocation?: boolean;
  /**
   * "skill:uninstall-failed" goes by path instead of name and requires a string, so check that
   * this is set before passing it on.
   */
  filePath?: string;
  /**
   * Lets further fields through as `unknown`, so narrow them before use. The price is that a
   * misspelt optional field, such as `filepath` in an object literal, passes the type check too.
   */
  [field: string]: unknown;
}

/** A refused skill request answers a record with the text to show. */
type OrError<Answer> = Answer | { error: string };

/**
 * Requests name the server in a separate `server` argument, and "mcp:get-servers" returns records
 * under string keys, so code can do without the optional `name`.
 */
export interface McpServer {
  name?: string;
  [field: string]: unknown;
}

/**
 * A rule doesn't declare what it applies to. That is in the key beside it, so keep the two
 * together when passing rules around.
 */
export interface McpPermissionRule {
  [field: string]: unknown;
}

/**
 * No field identifies a hook, and no request changes a single one: "hooks:get-project" returns a
 * project's list, and "hooks:set-project" takes a list.
 */
export interface Hook {
  [field: string]: unknown;
}

/**
 * Serves for a server's settings as well as for the arguments of tools and prompts, so the type
 * won't notice if one is passed for another.
 */
type Config = Record<string, unknown>;

/**
 * Each key is a request's name, and its signature gives the arguments and the answer. Skill
 * requests take one object, the others positional arguments. Where the answer is `OrError`, test
 * for `error` before reading other fields. The `trashId` from "skill:uninstall" is what
 * "skill:restore-uninstalled" and "skill:purge-trash" need, so keep it until one of them has run.
 */
export interface ExtensionRequests {
  "skill:get-all"(): Skill[];
  "skill:get"(query: { name: string }): Skill | null;
  "skill:reload"(): unknown;
  "skill:get-failed"(): unknown[];
  "skill:toggle"(change: { name: string; scope: string; enabled: boolean }): unknown;
  "skill:invoke"(call: {
    name: string;
    chatId: string;
  }): OrError<{ skillContent: { version?: string }; wrappedBlock: string }>;
  "skill:delete"(query: { name: string }): unknown;
  "skill:fork-to-user"(query: { name: string }): unknown;
  "skill:install"(request: { source: unknown; scope: string; force?: boolean }): unknown;
  "skill:uninstall"(query: { name: string; scope: string }): OrError<{ trashId: string }>;
  "skill:restore-uninstalled"(query: { trashId: string }): OrError<{ name: string }>;
  "skill:purge-trash"(query: { trashId: string }): unknown;
  "skill:uninstall-failed"(query: { filePath: string; scope: string }): unknown;
  "skill:search-registry"(query: { query: string; limit?: number }): unknown;
  "skill:get-readme-preview"(query: { ownerRepo: string; slug: string; ref?: string }): unknown;
  "skill:get-lockfile"(): unknown;
  "skill:parse-source"(query: { input: string }): unknown;
  "skill:choose-folder"(): string | null;
  "skill:get-source-enabled"(): unknown;
  "skill:set-source-enabled"(change: { sourceEnabled: unknown }): unknown;

  "mcp:initialize"(project: string): unknown;
  "mcp:get-servers"(): Record<string, McpServer>;
  "mcp:get-server"(server: string): McpServer | null;
  "mcp:connect-server"(server: string): unknown;
  "mcp:disconnect-server"(server: string): unknown;
  "mcp:reconnect-server"(server: string): unknown;
  "mcp:refresh-server"(server: string): unknown;
  "mcp:enable-server"(server: string): unknown;
  "mcp:disable-server"(server: string): unknown;
  "mcp:add-server"(server: string, config: Config, scope: string, project?: string): McpServer;
  "mcp:update-server"(server: string, config: Config, scope: string, project?: string): unknown;
  "mcp:remove-server"(server: string, scope: string, project?: string): unknown;
  "mcp:trigger-sign-in"(server: string): unknown;
  "mcp:get-sign-in-status"(server: string): unknown;
  "mcp:sign-out"(server: string): unknown;
  "mcp:cancel-auth"(server: string): unknown;
  "mcp:clear-auth-tokens"(server: string): unknown;
  "mcp:get-all-tools"(): unknown;
  "mcp:get-all-resources"(): unknown;
  "mcp:get-all-prompts"(): unknown;
  "mcp:call-tool"(server: string, tool: string, args: Config): unknown;
  "mcp:read-resource"(server: string, uri: string): { text?: string; blob?: string }[];
  "mcp:get-prompt"(server: string, prompt: string, args: Config): { messages: { content: unknown }[] };
  "mcp:get-permissions"(): Record<string, McpPermissionRule>;
  "mcp:set-permission"(key: string, rule: McpPermissionRule): unknown;
  "mcp:remove-permission"(key: string): unknown;
  "mcp:set-secrets"(server: string, secrets: Record<string, string>, keysToRemove?: string[]): unknown;
  "mcp:get-secret-keys"(server: string): string[];
  "mcp:get-secrets"(server: string): Record<string, string>;
  "mcp:delete-secrets"(server: string): unknown;
  "mcp:get-roots"(): unknown[];
  "mcp:set-roots"(roots: unknown[]): unknown;
  "mcp:add-root"(path: string, details?: unknown): unknown;
  "mcp:remove-root"(path: string): unknown;

  "hooks:run"(event: string, payload: unknown, project?: string): unknown;
  "hooks:test"(hook: Hook, project?: string): unknown;
  "hooks:get-project"(project: string): Hook[];
  "hooks:set-project"(project: string, hooks: Hook[]): unknown;
}

/**
 * The payloads marked optional may be missing and are `unknown`, so a listener must manage without
 * them, for instance by requesting "mcp:get-all-tools" after "mcp:tools-changed".
 * "mcp:server-changed" carries one record, "mcp:servers-changed" a whole map.
 */
export interface ExtensionEvents {
  "skills:updated"(update?: unknown): void;
  "mcp:sign-in-changed"(
    server: string,
    status: { expired?: boolean; account?: unknown; accounts?: unknown },
  ): void;
  "mcp:server-changed"(server: string, record: McpServer): void;
  "mcp:tools-changed"(change?: unknown): void;
  "mcp:resources-changed"(change?: unknown): void;
  "mcp:prompts-changed"(change?: unknown): void;
  "mcp:servers-changed"(servers: Record<string, McpServer>): void;
  "mcp:roots-changed"(roots?: unknown): void;
  "mcp:reinitializing"(): void;
}
