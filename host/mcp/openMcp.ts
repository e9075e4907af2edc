/**
 * MCP servers give the agent more tools. A `Connection` is the link to one server, and `ProjectServers` holds all
 * connections of a project. The servers run while a window of Vantre shows the project or an agent works in it.
 *
 * A server from the project's .mcp.json is only started or contacted once the user has approved its entry.
 */
import { join } from "node:path";
import { type McpServerConfig, validateServerName } from "../../contract";
import { filesNamedIn } from "../agent/paths/filesNamedIn";
import type { McpRules } from "../agent/permissions/mcpRules";
import type { ProjectGrants } from "../agent/permissions/projectPermissions";
import type { LocalServers } from "../models/localServers";
import type { Vault } from "../settings/openVault";
import type { Project } from "../storage/knownProjects";
import { openPrivately } from "../windows/openPrivately";
import { tellProject, workingPages } from "../windows/tellProject";
import type { WindowProjects } from "../windows/windowProjects";
import type { Windows } from "../windows/windows";
import { fillConfig } from "./config/fillConfig";
import { readProjectFile } from "./config/projectFile";
import type { ServerEntry, ServerPlace } from "./config/serverEntry";
import { openServerStore } from "./config/serverStore";
import { ProjectServers } from "./projectServers";

/** The servers start this long after the window was loaded, so that they don't slow it down. */
const START_AFTER_MS = 1000;
/** If no window shows a project, its servers still run for this long after an agent last used them. */
const LINGER_MS = 15 * 60_000;

interface McpNeeds {
  dataDir: string;
  localServers: LocalServers;
  windows: Windows;
  projects: WindowProjects;
  vault: Vault;
  projectGrants: ProjectGrants;
  mcpRules: Pick<McpRules, "forgetServers">;
  /** Returns the project whose servers, approvals and secrets count in this one. Usually that's the same project. */
  sourceOf(project: Project): Project;
  reportDamage(what: string): void;
}

export type Mcp = Awaited<ReturnType<typeof openMcp>>;

export async function openMcp(needs: McpNeeds) {
  const { dataDir, localServers, windows, projects, vault, projectGrants, mcpRules, reportDamage } = needs;
  const store = await openServerStore(dataDir, vault, needs.sourceOf, reportDamage);
  const { ownerKey, serverIdOf } = store;
  /** The servers of each open project. The key is the project's id, or "" for windows without a project. */
  const running = new Map<string, ProjectServers>();
  // All projects share this, since a server that doesn't start fails again whenever a window shows another project.
  const toldFailures = new Set<string>();
  const usedByAgents = new Map<string, NodeJS.Timeout>();
  let isClosed = false;

  const keyOf = (project: Project | null) => project?.id ?? "";

  async function of(project: Project | null): Promise<ProjectServers> {
    if (isClosed) throw new Error("Vantre quits.");
    const before = running.get(keyOf(project));
    const isSame = before?.folder === project?.folder;
    if (!isSame) before?.close();
    const servers =
      (isSame && before) ||
      new ProjectServers(project, {
        store,
        neutralDir: join(dataDir, "mcp-work"),
        openSignIn: (address) => openPrivately(address, join(dataDir, "browser"), "sign-in"),
        localServers,
        allowedDirectories: async (one) => (await projectGrants.load(one)).allowedDirectories,
        toldFailures,
        tell: tellProject(windows, projects, project?.folder ?? null),
      });
    running.set(keyOf(project), servers);
    await servers.loaded;
    return servers;
  }

  function endUnused(): void {
    const windowIds = [
      ...projects.windows().filter((id) => windows.isOpen(id)),
      ...workingPages(windows).map((page) => page.windowId),
    ];
    const shown = new Set(windowIds.map((id) => keyOf(projects.of(id))));
    for (const [key, servers] of running) {
      if (shown.has(key) || usedByAgents.has(key)) continue;
      running.delete(key);
      servers.close();
    }
  }

  const startSoon = (windowId: string) =>
    setTimeout(async () => {
      const project = projects.of(windowId);
      if (!isClosed && (project || windows.isOpen(windowId))) (await of(project)).tryAgain();
    }, START_AFTER_MS).unref();

  windows.onPageReady(({ role, windowId }) => role === "main" && startSoon(windowId));
  windows.onWindowClosed(endUnused);
  projects.onBind((windowId) => {
    endUnused();
    startSoon(windowId);
    for (const page of windows.list().filter((one) => one.windowId === windowId)) {
      windows.send(page, "mcp:reinitializing");
      // If the servers don't run yet, the window is informed once their configuration is read.
      const known = running.get(keyOf(projects.of(windowId)));
      if (known) windows.send(page, "mcp:servers-changed", known.records());
      for (const list of ["tools", "resources", "prompts"] as const)
        windows.send(page, `mcp:${list}-changed`);
    }
  });
  projectGrants.onChange((project) => running.get(project.id)?.changeRoots());

  /**
   * Called after a server's entry was changed. Reloads the servers of the projects that use this entry. An entry in the
   * user's own settings (scope "user") is used by every project, and a project's entry also in its worktrees.
   */
  async function reloadAround(place: ServerPlace, restart?: string): Promise<void> {
    await of(place.project);
    const concerned = [...running.values()].filter(
      ({ project }) => ownerKey({ ...place, project }) === ownerKey(place),
    );
    await Promise.all(concerned.map((servers) => servers.reload(restart)));
  }

  return {
    store,
    /** returns the project's servers, and starts them if they don't run yet */
    of,
    runningOf: (project: Project | null) => running.get(keyOf(project)),
    /** like `of`, but the servers keep running for a while, even if no window shows the project */
    forAgent(project: Project): Promise<ProjectServers> {
      const release = () => {
        usedByAgents.delete(project.id);
        endUnused();
      };
      usedByAgents.set(
        project.id,
        usedByAgents.get(project.id)?.refresh() ?? setTimeout(release, LINGER_MS).unref(),
      );
      return of(project);
    },
    /**
     * the scripts that the project's servers run; an agent that wants to change one of them needs the same consent as
     * for running a command
     */
    async filesThatRun(project: Project): Promise<string[]> {
      const entries = store.entries(project, await readProjectFile(project.folder).catch(() => ({})));
      return entries
        .filter(({ state }) => state === "on")
        .flatMap((entry) => {
          const { command = "", args = [] } = fillConfig(entry, store.secrets(entry)).config;
          return filesNamedIn([command, ...args], project.folder);
        });
    },
    async save(place: ServerPlace, config: McpServerConfig, action: "add" | "update"): Promise<void> {
      const fault = action === "add" && validateServerName(place.name);
      if (fault) throw new Error(fault);
      if (!["project", "local", "user"].includes(place.scope))
        throw new Error(`There is no scope "${place.scope}".`);
      const before = await store.entryAt(place);
      await store.write(place, config, action);
      const after = await store.entryAt(place);
      if (before && after && serverIdOf(before) !== serverIdOf(after))
        await mcpRules.forgetServers(serverIdOf(before));
      await reloadAround(place, ownerKey(place));
    },
    async remove(place: ServerPlace): Promise<void> {
      await store.remove(place);
      await mcpRules.forgetServers(`${ownerKey(place)} `);
      await reloadAround(place);
    },
    async setEnabled(entry: ServerEntry, isOn: boolean): Promise<void> {
      await store.setEnabled(entry, isOn);
      await reloadAround(entry);
    },
    async close(): Promise<void> {
      isClosed = true;
      await Promise.all([...running.values()].map((servers) => servers.close()));
    },
  };
}
