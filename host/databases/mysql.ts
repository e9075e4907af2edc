import mysql, { type ResultSetHeader, type RowDataPacket } from "mysql2";
import { type Address, CONNECT_MS, type Database } from "./database";

const TABLES = `
  select table_schema as owner, table_name as name from information_schema.tables
  where table_type in ('BASE TABLE', 'SYSTEM VERSIONED') and coalesce(
    table_schema = database(),
    table_schema not in ('mysql', 'sys', 'information_schema', 'performance_schema'))`;

/** The errors for tables that the user may not read, or that were deleted meanwhile. Such tables are left out. */
const SKIPPED = new Set(["ER_TABLEACCESS_DENIED_ERROR", "ER_COLUMNACCESS_DENIED_ERROR", "ER_NO_SUCH_TABLE"]);

export function openDatabase({ user, password, host, port, database, ssl }: Address): Database {
  const connection = mysql.createConnection({
    user,
    password,
    host,
    port,
    database,
    ssl,
    connectTimeout: CONNECT_MS,
    // Without this flag, the server could request files of this machine from the driver.
    flags: ["-LOCAL_FILES"],
  });
  // Without a listener, a lost connection would crash the host. The caller still gets the error from the statement that
  // was running.
  connection.on("error", () => {});
  const client = connection.promise();
  return {
    async readStructure() {
      const [tables] = await client.query<RowDataPacket[]>(TABLES);
      const texts: [string, string][] = [];
      for (const { owner, name } of tables) {
        try {
          const [[row]] = await client.query<RowDataPacket[]>(
            `SHOW CREATE TABLE ${mysql.escapeId(owner, true)}.${mysql.escapeId(name, true)}`,
          );
          texts.push([database ? name : `${owner}.${name}`, row["Create Table"]]);
        } catch (error) {
          if (!SKIPPED.has((error as mysql.QueryError).code)) throw error;
        }
      }
      return Object.fromEntries(texts);
    },
    async run(sql, parameters) {
      type Result = RowDataPacket[] | ResultSetHeader;
      const [result] = await (parameters
        ? client.execute<Result>(sql, parameters as string[])
        : client.query<Result>(sql));
      return Array.isArray(result)
        ? { rows: result, changedRows: 0 }
        : { rows: [], changedRows: result.affectedRows, insertId: result.insertId };
    },
    close: () => connection.destroy(),
  };
}
