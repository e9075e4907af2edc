export type DbType = "postgres" | "mysql";

/** The statement that creates each table, by the table's name. */
export type DbStructure = Record<string, string>;

interface DbSecrets {
  password: string;
  sshPassword: string;
  sshPrivateKey: string;
}

export interface DbExecution {
  changedRows: number;
  /** only if the database reports it */
  insertId?: number;
}

export interface DatabaseRequests {
  "get-database-structure"(
    dbType: DbType,
    connectionUrl: string,
  ): { database_name?: string; structure?: DbStructure; error?: string };
  /** This and the next two requests use the database whose structure the caller read last. */
  "db:query"(sql: string, parameters: unknown[]): Record<string, unknown>[];
  "db:exec"(sql: string): DbExecution;
  "db:insert"(sql: string, parameters: unknown[]): DbExecution;
  /** Only for the caller's own project. */
  "db:get-secrets"(projectPath: string): DbSecrets;
  "db:set-secrets"(projectPath: string, secrets: DbSecrets): void;
}
