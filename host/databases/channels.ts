import { resolve } from "node:path";
import type { Caller, RequestHandlers } from "../channels";
import type { ProjectFolders } from "../files/project/projectFolders";
import type { Checked, LocalServers } from "../models/localServers";
import type { Vault } from "../settings/openVault";
import type { KnownProjects } from "../storage/knownProjects";
import type { WindowProjects } from "../windows/windowProjects";
import { type Address, readAddress } from "./database";
import { withDatabase } from "./withDatabase";

interface Services {
  known: Pick<KnownProjects, "at">;
  folders: Pick<ProjectFolders, "current" | "onPageProject">;
  projects: Pick<WindowProjects, "of">;
  vault: Pick<Vault, "databaseSecrets" | "setDatabaseSecrets">;
  localServers: Pick<LocalServers, "check" | "connect">;
}

export function databasesChannels({ known, folders, projects, vault, localServers }: Services) {
  /**
   * the database that each page (one loaded window of Vantre) last connected to, by the page's id; removed when the
   * page leaves its project
   */
  const addresses = new Map<string, Address>();
  folders.onPageProject(({ pageId }) => addresses.delete(pageId));

  /** the servers that `check` has refused, each as "<page's id> <server>" */
  const warnings = new Set<string>();

  /**
   * Refuses a server if another user account of this machine listens on its port. If the user then connects once more,
   * the server is accepted.
   */
  async function check(
    { pageId }: Caller,
    address: Address,
    isConnecting: boolean,
  ): Promise<Checked<Address>> {
    const server = `http://${address.host}:${address.port}`;
    const warning = `${pageId} ${server}`;
    if (isConnecting && warnings.delete(warning)) await localServers.connect(server);
    return localServers.check(address, server).catch((error) => {
      if (isConnecting) warnings.add(warning);
      throw error;
    });
  }

  async function run(caller: Caller, sql: string, parameters?: unknown[]) {
    const address = addresses.get(caller.pageId);
    if (!address) throw new Error("No database is connected.");
    const { rows, ...execution } = await withDatabase(await check(caller, address, false), (database) =>
      database.run(sql, parameters),
    );
    return { rows, execution };
  }

  /** The id under which the passwords of the window's project are stored. Throws if `path` isn't that project. */
  function keyOfOwn(caller: Caller, path: string): string {
    const own = folders.current(caller) ?? projects.of(caller.windowId)?.folder;
    if (!own || resolve(own) !== resolve(path)) throw new Error("This isn't the window's project.");
    return known.at(own).id;
  }

  const requests = {
    "get-database-structure": async (caller, _dbType, url) => {
      const project = folders.current(caller);
      try {
        const address = await check(caller, readAddress(url), true);
        const structure = await withDatabase(address, (database) => database.readStructure());
        if (folders.current(caller) === project) addresses.set(caller.pageId, address);
        return { database_name: address.database ?? "", structure };
      } catch (error) {
        return { error: (error as Error).message };
      }
    },
    "db:query": async (caller, sql, parameters) => (await run(caller, sql, parameters)).rows,
    "db:exec": async (caller, sql) => (await run(caller, sql)).execution,
    "db:insert": async (caller, sql, parameters) => (await run(caller, sql, parameters)).execution,
    "db:get-secrets": (caller, path) => ({
      password: "",
      sshPassword: "",
      sshPrivateKey: "",
      ...vault.databaseSecrets(keyOfOwn(caller, path)),
    }),
    "db:set-secrets": (caller, path, { password, sshPassword, sshPrivateKey }) =>
      vault.setDatabaseSecrets(keyOfOwn(caller, path), { password, sshPassword, sshPrivateKey }),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
