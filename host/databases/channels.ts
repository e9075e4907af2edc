import { resolve } from "node:path";
import type { Caller, RequestHandlers } from "../channels";
import type { ProjectFolders } from "../files/project/projectFolders";
import type { Vault } from "../settings/openVault";
import type { WindowProjects } from "../windows/windowProjects";
import { type Address, readAddress } from "./database";
import { withDatabase } from "./withDatabase";

interface Services {
  folders: ProjectFolders;
  projects: WindowProjects;
  vault: Vault;
}

export function databasesChannels({ folders, projects, vault }: Services) {
  /** where each page last read a structure, until it leaves its project */
  const addresses = new Map<string, Address>();
  folders.onPageProject(({ pageId }) => addresses.delete(pageId));

  async function run({ pageId }: Caller, sql: string, parameters?: unknown[]) {
    const address = addresses.get(pageId);
    if (!address) throw new Error("No database is connected.");
    const { rows, ...execution } = await withDatabase(address, (database) => database.run(sql, parameters));
    return { rows, execution };
  }

  function ownProject(caller: Caller, path: string): string {
    const own = folders.current(caller) ?? projects.of(caller.windowId);
    if (!own || resolve(own) !== resolve(path)) throw new Error("This isn't the window's project.");
    return resolve(own);
  }

  const requests = {
    "get-database-structure": async (caller, _dbType, url) => {
      const project = folders.current(caller);
      try {
        const address = readAddress(url);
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
      ...vault.databaseSecrets(ownProject(caller, path)),
    }),
    "db:set-secrets": (caller, path, { password, sshPassword, sshPrivateKey }) =>
      vault.setDatabaseSecrets(ownProject(caller, path), { password, sshPassword, sshPrivateKey }),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
