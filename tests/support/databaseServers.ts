/*
 * Runs a real PostgreSQL or MariaDB server in a temporary folder and offers its port, a way to
 * send it SQL and a way to stop it. Both kinds share startServer and differ in the commands they
 * plan and in the words that show they are ready. The steps depend on each other: folder, free
 * port, data files, certificate, then the server itself. Stopping also deletes the folder.
 */
import { execFile, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readdirSync } from "node:fs";
import { chown, mkdtemp, rm } from "node:fs/promises";
import { type AddressInfo, createServer } from "node:net";
import { join } from "node:path";
import { promisify } from "node:util";
import { findProgram } from "./programs";

const run = promisify(execFile);
const VERSIONS = "/usr/lib/postgresql";
/**
 * Also the timeout of the server process, so one that nobody stops is killed after ten minutes.
 */
const LONGEST_LIFE_MS = 600_000;
const CERTIFICATE = "req -x509 -newkey rsa:2048 -nodes -subj /CN=test -keyout server.key -out server.crt";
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
  // TMPDIR may be closed to the server's user, or too long for the name of a socket.
  const folder = await mkdtemp("/tmp/vantre-db-");
  // mkdtemp opens the folder to its creator alone, so the server's user has to own it.
  if (user.uid) await chown(folder, NOBODY, NOBODY);
  const probe = createServer().listen(0, "127.0.0.1");
  await once(probe, "listening");
  const { port } = probe.address() as AddressInfo;
  // The probe only finds a free port, and must have let go of it before the server binds to it.
  await once(probe.close(), "close");
  const { prepare, serve, client } = plan(folder, port);
  const options = {
    ...user,
    cwd: folder,
    env: { PATH: process.env.PATH, LC_ALL: "C" },
    timeout: LONGEST_LIFE_MS,
  };
  // Comes before the certificate, because initdb refuses a folder that has files in it.
  await run(prepare[0], prepare.slice(1), options);
  await run("openssl", CERTIFICATE.split(" "), options);
  const server = spawn(serve[0], serve.slice(1), options);
  // Listened for from the beginning, so that an early exit is not missed and stop can wait for a
  // server that has already ended.
  const ended = once(server, "exit");
  await new Promise((resolve, reject) => {
    let said = "";
    server.stderr.on("data", (text) => {
      said += text;
      // Searches all the output so far, as the words may arrive split over two chunks.
      if (said.includes(ready)) resolve(null);
    });
    ended.then(() => reject(new Error(said)), reject);
  });
  return {
    port,
    // The text becomes the last argument, so each client command has to end with the option that
    // takes a statement.
    sql: (text) => run(client[0], [...client.slice(1), text], options),
    stop: async () => {
      server.kill("SIGQUIT");
      // Waits for the exit, so that the server no longer writes to the folder while it is deleted.
      await ended;
      await rm(folder, { recursive: true, force: true, maxRetries: 10 });
    },
  };
}

/**
 * The administrator gets in without a password through the socket in the folder; connections over
 * TCP are asked for one.
 */
export const startPostgres = (encrypts = false) =>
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
      serve: [
        postgresProgram("postgres"),
        "-D",
        folder,
        "-k",
        folder,
        "-p",
        `${port}`,
        "-F",
        "-h",
        "127.0.0.1",
        `--ssl=${encrypts}`,
      ],
      client: [postgresProgram("psql"), "-h", folder, "-p", `${port}`, "-U", "admin", "postgres", "-c"],
    }),
    "ready to accept connections",
  );

export const startMariaDb = (encrypts = false) =>
  startServer(
    (folder, port) => ({
      prepare: [
        "mariadb-install-db",
        "--no-defaults",
        `--datadir=${folder}`,
        "--auth-root-authentication-method=normal",
        "--skip-test-db",
        "--skip-name-resolve",
      ],
      serve: [
        findProgram("mariadbd") ?? "",
        "--no-defaults",
        `--datadir=${folder}`,
        `--socket=${folder}/socket`,
        `--port=${port}`,
        "--bind-address=127.0.0.1",
        "--skip-name-resolve",
        // Newer versions make a certificate of their own.
        ...(encrypts
          ? [`--ssl-cert=${folder}/server.crt`, `--ssl-key=${folder}/server.key`]
          : ["--skip-ssl"]),
      ],
      client: ["mariadb", "--no-defaults", `--socket=${folder}/socket`, "-uroot", "-e"],
    }),
    "ready for connections",
  );
