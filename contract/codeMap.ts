/** The map of the code base and the database browser. */

type Query = Record<string, unknown>;

export interface CodeMapRequests {
  "code-map:project"(query: { focusId?: unknown; viewMode?: unknown; projectPath?: string }): unknown;
  "code-map:constellation"(query: Query): unknown;
  "code-map:component-files"(query: Query): unknown;
  "code-map:component-graph"(query: Query): unknown;
  "code-map:changed-components"(query: Query): unknown;
  "code-map:search"(query: Query): unknown;
  "code-map:save-positions"(change: { positions: unknown }): unknown;
  "code-map:rebuild"(project: { projectPath?: string }): unknown;
  "code-map:stop"(project: { projectPath?: string }): unknown;
  "code-map:resume"(project: { projectPath?: string }): unknown;
  "code-map:status"(project: { projectPath?: string }): unknown;
  "code-map:export"(query: Query): unknown;
  "code-map:can-curate"(query: Query): unknown;
  "code-map:describe-node"(query: Query): unknown;

  "db:query"(sql: string, parameters: unknown[]): unknown;
  "db:exec"(sql: string): unknown;
  "db:insert"(sql: string, parameters: unknown[]): unknown;
  "get-database-structure"(
    database: unknown,
    connection: unknown,
  ): { database_name: string; structure: Record<string, string> };
}

export interface CodeMapEvents {
  "code-map:status-changed"(status: unknown): void;
  "code-map:node-description"(description: unknown): void;
}
