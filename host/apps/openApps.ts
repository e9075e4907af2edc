/**
 * Apps are web pages that the user adds to Vantre, some with a server of their own. They talk to Vantre through
 * `appApi.ts`, and the agent uses them through `appTools.ts`. Most apps are installed. An app that the user writes is
 * in a folder in `apps/local/`, and runs there without being installed.
 */
import type { AppRecord } from "../../contract";
import type { Agent } from "../agent/openAgent";
import { firstUse } from "../channels/firstUse";
import { hostFetch } from "../network/hostFetch";
import type { Routines } from "../routines/openRoutines";
import type { Vault } from "../settings/openVault";
import type { Threads } from "../threads/threads";
import type { Windows } from "../windows/windows";
import { createAppApi } from "./appApi";
import { createAppRoutines } from "./appRoutines";
import type { App, AppStore } from "./appStore";
import { createAppToolSource } from "./appTools";
import { createGateway } from "./gateway/gateway";
import { isLoopback, type Manifest } from "./package/manifest";
import { readableFolders } from "./server/access";
import { createAppServers } from "./server/appServers";

export interface AppsNeeds {
  dataDir: string;
  store: AppStore;
  windowPort: number;
  contentPort: number;
  windows: Windows;
  threads: Threads;
  vault: Vault;
  routines: Routines;
  agent: Pick<Agent, "tools" | "mcpRules" | "addFilesThatRun">;
}

export type Apps = ReturnType<typeof openApps>;

const PROBE_MS = 5000;

export function openApps({
  dataDir,
  store,
  windowPort,
  contentPort,
  windows,
  threads,
  vault,
  routines,
  agent,
}: AppsNeeds) {
  const changed = () => windows.broadcast("apps:changed");
  const appRoutines = createAppRoutines(store, routines);
  const api = createAppApi(windows, routines, appRoutines);
  const servers = createAppServers(dataDir, vault, api, changed);
  const gateway = createGateway({ port: windowPort, store, servers, api });
  /** Maps the id of each app in `apps/local/` to its folder and manifest, as they were when last read. */
  let followed = new Map<string, string>();

  async function checkAccess(manifest: Manifest): Promise<void> {
    await readableFolders(manifest, dataDir);
    if (manifest.serve.mode !== "url") return;
    const { hostname, port } = new URL(manifest.serve.url);
    if (isLoopback(hostname) && [windowPort, contentPort].includes(Number(port)))
      throw new Error("An app can't be served from Vantre's own address.");
  }

  async function followLocalCopies(): Promise<void> {
    await store.readLocalCopies();
    const before = followed;
    followed = new Map(
      store
        .all()
        .flatMap(({ id, isLocal, dir, manifest }) =>
          isLocal ? [[id, JSON.stringify([dir, manifest])]] : [],
        ),
    );
    for (const id of new Set([...before.keys(), ...followed.keys()])) {
      if (before.get(id) === followed.get(id)) continue;
      if (servers.peek(id)) await servers.whileStopped(id);
      // While the user edits an app's manifest, it can be faulty, and `store.get` doesn't find the app. Its
      // routines (tasks that an agent does at set times) must not be removed then.
      if (store.get(id) || store.faulty().length === 0) await appRoutines.follow(id);
    }
  }

  function recordOf(app: App): AppRecord {
    const { serve, icon, detail, routines: _routines, mcp: _mcp, ...described } = app.manifest;
    const server = servers.peek(app.id);
    return {
      ...described,
      status: "ready",
      error: server?.failure,
      disabled: app.state.disabled === true,
      installed: !app.isLocal,
      dir: app.dir,
      serveMode: serve.mode,
      url: serve.mode === "url" ? serve.url : undefined,
      runtime: serve.mode === "node" ? (server?.runtime ?? "idle") : undefined,
      iconUrl: icon && gateway.pictureUrl(app, icon),
      detail: { ...detail, screenshots: detail.screenshots.map((file) => gateway.pictureUrl(app, file)) },
    };
  }

  function usable(id: string): App {
    const app = store.get(id);
    if (!app) throw new Error(`There is no app "${id}".`);
    if (app.state.disabled) throw new Error(`${app.manifest.name} is disabled.`);
    return app;
  }

  return {
    gateway,
    tools: createAppToolSource(store, servers, agent.mcpRules, threads),
    installer: firstUse(async () =>
      (await import("./installer")).createInstaller({
        store,
        servers,
        appRoutines,
        mcpRules: agent.mcpRules,
        checkAccess,
        changed,
      }),
    ),
    async list(): Promise<AppRecord[]> {
      await followLocalCopies();
      return [...store.all().map(recordOf), ...store.faulty().map(faultyRecord)];
    },
    async setEnabled(id: string, enabled: boolean): Promise<void> {
      const app = store.get(id);
      if (!app) throw new Error(`There is no app "${id}".`);
      app.state.disabled = !enabled;
      await Promise.all([store.save(), !enabled && servers.whileStopped(id)]).finally(changed);
    },
    async resolveUrl(id: string): Promise<string> {
      const app = usable(id);
      await checkAccess(app.manifest);
      if (app.manifest.serve.mode === "node") await servers.of(app).open();
      return `${gateway.originOf(app)}/`;
    },
    async isHealthy(id: string): Promise<boolean> {
      const app = usable(id);
      const { serve } = app.manifest;
      if (serve.mode === "node") return servers.of(app).isHealthy();
      if (serve.mode === "url")
        await (
          await hostFetch(serve.url, { redirect: "manual", signal: AbortSignal.timeout(PROBE_MS) })
        ).body?.cancel();
      return true;
    },
    /**
     * Call this when a window of Vantre no longer shows the app. If nothing uses the app's server for a while, the
     * server stops.
     */
    release: (id: string) => servers.peek(id)?.touch(),
    close: servers.close,
  };
}

const faultyRecord = ({ name, dir, error }: ReturnType<AppStore["faulty"]>[number]): AppRecord => ({
  id: `local/${name}`,
  name,
  dir,
  error,
  status: "error",
  category: "Other",
  mark: "",
  warnings: [],
  disabled: false,
  installed: false,
  detail: {
    highlights: [],
    screenshots: [],
    networkDomains: [],
    changelog: [],
    capabilities: { routines: [], events: [], notifications: false, read: [], secrets: [] },
  },
});
