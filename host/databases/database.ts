import type { DbExecution, DbStructure, DbType } from "../../contract";

export interface Address {
  dbType: DbType;
  user: string;
  password: string;
  host: string;
  port: number;
  database?: string;
  /**
   * Set if the connection is encrypted. The server's certificate isn't checked: many are signed by the server's owner,
   * and Vantre has no setting in which the user could say that they trust this signature.
   */
  ssl?: { rejectUnauthorized: false };
}

/** One connection to a database, for a single call of `readStructure` or `run`. */
export interface Database {
  readStructure(): Promise<DbStructure>;
  run(sql: string, parameters?: unknown[]): Promise<DbExecution & { rows: Record<string, unknown>[] }>;
  /** closes the connection, even while a statement is running */
  close(): void;
}

export const CONNECT_MS = 10_000;

const URL_FORM =
  /^(postgres|mysql):\/\/(.*?):([^:@/]*)@([^:@/]+):\s*(\d*)\s*(?:\/(.*))?\?sslmode=(require|disable)$/s;

/**
 * Reads the URL in which Vantre's window sends the connection's settings. Only the password is encoded in it, so `new
 * URL` would misread a user name that contains "#".
 */
export function readAddress(url: string): Address {
  const [, dbType, user, password, host, port, database, sslmode] = URL_FORM.exec(url) ?? [];
  if (!dbType) throw new Error("The connection settings can't be read.");
  return {
    dbType: dbType as DbType,
    user,
    password: decodeURIComponent(password),
    host,
    port: port ? Number(port) : dbType === "mysql" ? 3306 : 5432,
    database,
    ...(sslmode === "require" ? { ssl: { rejectUnauthorized: false } } : {}),
  };
}
