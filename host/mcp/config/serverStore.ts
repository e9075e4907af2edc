import { join } from "node:path";
import { hostText, isRecord, type McpOwnScope, type McpServerConfig } from "../../../contract";
import { createQueues } from "../../async/inOrder";
import type { Vault } from "../../settings/openVault";
import { createSaver } from "../../storage/createSaver";
import type { Project } from "../../storage/knownProjects";
import { readRecordFile } from "../../storage/readRecordFile";
import { readProjectFile, writeProjectEntry } from "./projectFile";
import { hashOf, readConfig, type ServerEntry, type ServerPlace, withConfig } from "./serverEntry";

type Servers = Record<string, unknown>;

interface Stored {
  user: Servers;
  /** maps a project's id to the servers that the user has only in that project (the "local" scope) */
  local: Record<string, Servers>;
  /** maps a server's `ownerKey` to the hash of the .mcp.json entry that the user has approved */
  approved: Record<string, string>;
  switchedOff: string[];
  /** maps a server's `ownerKey` to the hash of the .mcp.json entry that the user was notified of */
  told: Record<string, string>;
}

export type ServerStore = Awaited<ReturnType<typeof openServerStore>>;

/**
 * The configured MCP servers, with the user's approvals, switches and secrets. A server's scope says where it's
 * configured: "user" for all projects, "local" for one project of this user, and "project" in the project's own
 * .mcp.json.
 */
export async function openServerStore(
  dataDir: string,
  vault: Vault,
  sourceOf: (project: Project) => Project,
  reportDamage: (what: string) => void,
) {
  const path = join(dataDir, "mcp-servers.json");
  const stored: Stored = {
    user: {},
    local: {},
    approved: {},
    switchedOff: [],
    told: {},
    ...(await readRecordFile(path, reportDamage, {
      user: {},
      local: { "*": {} },
      approved: {},
      switchedOff: ["string"],
      "told?": {},
    })),
  };
  const save = createSaver(path, () => JSON.stringify(stored, null, 2), { mode: 0o600 });
  const inOrder = createQueues();

  /**
   * Identifies a server by its place. Secrets, approvals and switches are stored under this key, so a server of the
   * same name elsewhere doesn't get them.
   */
  const ownerKey = ({ name, scope, project }: ServerPlace): string =>
    JSON.stringify([scope, scope === "user" ? "" : project && sourceOf(project).id, name]);

  function entryOf(place: ServerPlace, raw: unknown): ServerEntry {
    const { name, scope, project } = place;
    const hash = hashOf(raw);
    const waits = scope === "project" && stored.approved[ownerKey(place)] !== hash;
    const isOff = stored.switchedOff.includes(ownerKey(place));
    const { config, fault } = readConfig(raw);
    return {
      name,
      scope,
      project,
      config,
      fault,
      hash,
      state: waits ? "unapproved" : isOff ? "off" : "on",
    };
  }

  function ownServers(scope: McpOwnScope, project: Project | null): Servers {
    return scope === "user" ? stored.user : ((project && stored.local[sourceOf(project).id]) ?? {});
  }

  async function rawAt({ name, scope, project }: ServerPlace): Promise<unknown> {
    if (scope !== "user" && !project)
      throw new Error("No project directory available. Open a project first.");
    const servers =
      scope === "project" && project ? await readProjectFile(project.folder) : ownServers(scope, project);
    return Object.hasOwn(servers, name) ? servers[name] : undefined;
  }

  async function put({ name, scope, project }: ServerPlace, raw: unknown): Promise<void> {
    if (scope === "project" && project) return writeProjectEntry(project.folder, name, raw);
    const servers = { ...ownServers(scope, project), [name]: raw };
    if (raw === undefined) delete servers[name];
    if (scope === "user") stored.user = servers;
    else if (project) stored.local[sourceOf(project).id] = servers;
  }

  function setSwitch(place: ServerPlace, isOn: boolean): void {
    stored.switchedOff = stored.switchedOff.filter((owner) => owner !== ownerKey(place));
    if (!isOn) stored.switchedOff.push(ownerKey(place));
  }

  const tokensKey = (place: ServerPlace) => `sign-in ${ownerKey(place)}`;

  return {
    ownerKey,
    /**
     * Identifies a server by its place and its program or address. Permissions are stored under this id, so another
     * program at the same place doesn't get them.
     *
     * The id must begin with the owner key: when a server is removed, `openMcp.ts` deletes all permissions whose id
     * begins with its key.
     */
    serverIdOf: ({ config: { command, args, url, env }, ...place }: ServerEntry): string =>
      `${ownerKey(place)} ${hashOf([command, args, url, env])}`,
    /**
     * Returns one entry for each name. If several scopes have an entry of the same name, "local" comes before
     * "project", and "project" before "user". An entry that the user hasn't approved yet doesn't replace another one.
     */
    entries(project: Project | null, projectFile: Servers): ServerEntry[] {
      const byName = new Map<string, ServerEntry>();
      // An entry without a name is left out, since Vantre's windows refer to servers by name.
      for (const scope of ["local", "project", "user"] as const)
        for (const [name, raw] of Object.entries(
          scope === "project" ? projectFile : ownServers(scope, project),
        ))
          if (name.trim() && (!byName.has(name) || byName.get(name)?.state === "unapproved"))
            byName.set(name, entryOf({ name, scope, project }, raw));
      return [...byName.values()];
    },
    async entryAt(place: ServerPlace): Promise<ServerEntry | undefined> {
      const raw = await rawAt(place);
      return raw === undefined ? undefined : entryOf(place, raw);
    },
    /** Saving an entry also approves it, since the user wrote it or agreed to it. */
    write: (place: ServerPlace, config: McpServerConfig, action: "add" | "update") =>
      inOrder("", async () => {
        const before = await rawAt(place);
        if (action === "add" && before !== undefined)
          throw new Error(hostText("mcpNameTaken", { name: place.name, scope: place.scope }));
        if (action === "update" && before === undefined)
          throw new Error(`There is no server named "${place.name}" in the ${place.scope} scope.`);
        const raw = withConfig(before, config);
        await put(place, raw);
        if (place.scope === "project") stored.approved[ownerKey(place)] = hashOf(raw);
        await save();
      }),
    remove: (place: ServerPlace) =>
      inOrder("", async () => {
        if ((await rawAt(place)) !== undefined) await put(place, undefined);
        delete stored.approved[ownerKey(place)];
        setSwitch(place, true);
        await save();
        if (vault.failure) return;
        await Promise.all([ownerKey(place), tokensKey(place)].map((key) => vault.setMcpSecrets(key, {})));
      }),
    /**
     * Switching on a server of the project's .mcp.json also approves it. The approval is only for this
     * `entry`. If the file has changed since it was read, its new entry needs another approval.
     */
    setEnabled(entry: ServerEntry, isOn: boolean): Promise<void> {
      if (isOn && entry.scope === "project") stored.approved[ownerKey(entry)] = entry.hash;
      setSwitch(entry, isOn);
      return save();
    },
    isNews: (entry: ServerEntry) => stored.told[ownerKey(entry)] !== entry.hash,
    noteTold(entries: ServerEntry[]): void {
      for (const entry of entries) stored.told[ownerKey(entry)] = entry.hash;
      // If this fails, the user is only notified again.
      save().catch(() => {});
    },
    secrets: (place: ServerPlace) => (vault.failure ? {} : vault.mcpSecrets(ownerKey(place))),
    async setSecrets(place: ServerPlace, secrets: Record<string, string>, keysToRemove: string[] = []) {
      if (!isRecord(secrets) || Object.values(secrets).some((value) => typeof value !== "string"))
        throw new Error("Secrets must be texts.");
      const kept = Object.entries(vault.mcpSecrets(ownerKey(place))).filter(
        ([key]) => !keysToRemove.includes(key),
      );
      await vault.setMcpSecrets(ownerKey(place), { ...Object.fromEntries(kept), ...secrets });
    },
    signIn: (place: ServerPlace) => (vault.failure ? {} : vault.mcpSecrets(tokensKey(place))),
    setSignIn: (place: ServerPlace, record: Record<string, string>) =>
      vault.setMcpSecrets(tokensKey(place), record),
  };
}
