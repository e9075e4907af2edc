import { execFile, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readdirSync } from "node:fs";
import { chown } from "node:fs/promises";
import { type AddressInfo, createServer } from "node:net";
import { join } from "node:path";
import { promisify } from "node:util";
import { findProgram } from "./programs";
import { makeFolder } from "./vantre";

const run = promisify(execFile);
const VERSIONS = "/usr/lib/postgresql";
const NOBODY = 65534;
/** Neither server works for root. */
const user = process.getuid?.() === 0 ? { uid: NOBODY, gid: NOBODY } : {};

export const postgresProgram = (name: string): string =>
  join(VERSIONS, (existsSync(VERSIONS) && readdirSync(VERSIONS).at(-1)) || "", "bin", name);

export interface DatabaseServer {
  port: number;
  /** as the administrator */
  sql(text: string): Promise<unknown>;
  stop(): Promise<void>;
}

async function startServer(
  plan: (folder: string, port: number) => Record<"prepare" | "serve" | "client", string[]>,
  ready: string,
): Promise<DatabaseServer> {
  const folder = await makeFolder();
  if (user.uid) await chown(folder.path, NOBODY, NOBODY);
  const probe = createServer().listen(0, "127.0.0.1");
  await once(probe, "listening");
  const { port } = probe.address() as AddressInfo;
  await once(probe.close(), "close");
  const { prepare, serve, client } = plan(folder.path, port);
  const options = { ...user, cwd: folder.path, env: { PATH: process.env.PATH, LC_ALL: "C" } };
  await run(prepare[0], prepare.slice(1), options);
  const server = spawn(serve[0], serve.slice(1), options);
  await new Promise((resolve, reject) => {
    let said = "";
    server.stderr.on("data", (text) => {
      said += text;
      if (said.includes(ready)) resolve(null);
    });
    server.on("exit", () => reject(new Error(said)));
  });
  return {
    port,
    sql: (text) => run(client[0], [...client.slice(1), text], options),
    stop: async () => {
      server.kill("SIGQUIT");
      await once(server, "exit");
      await folder.remove();
    },
  };
}

export const startPostgres = () =>
  startServer(
    (folder, port) => ({
      prepare: [
        postgresProgram("initdb"),
        "-D",
        folder,
        "-U",
        "admin",
        "-E",
        "UTF8",
        "--auth-local=trust",
        "--auth-host=scram-sha-256",
        "--no-sync",
      ],
      serve: [postgresProgram("postgres"), "-D", folder, "-k", folder, "-p", `${port}`, "-F"],
      client: [postgresProgram("psql"), "-h", folder, "-p", `${port}`, "-U", "admin", "postgres", "-c"],
    }),
    "ready to accept connections",
  );

export const startMariaDb = () =>
  startServer(
    (folder, port) => ({
      prepare: [
        "mariadb-install-db",
        "--no-defaults",
        `--datadir=${folder}`,
        "--auth-root-authentication-method=normal",
        "--skip-test-db",
      ],
      serve: [
        findProgram("mariadbd") ?? "",
        "--no-defaults",
        `--datadir=${folder}`,
        `--socket=${folder}/socket`,
        `--port=${port}`,
        "--bind-address=127.0.0.1",
      ],
      client: ["mariadb", "--no-defaults", `--socket=${folder}/socket`, "-uroot", "-e"],
    }),
    "ready for connections",
  );
