/*
 * Keeps at most one `AppServer` per app id and gives each launch its secrets, its readable folders
 * and a handler for messages. `of` creates a server when it's first asked for, and `whileStopped`
 * takes it away while the app is being changed. `tryOut` starts a process that never enters the
 * map.
 */
import type { Duplex } from "node:stream";
import { hostText, isRecord } from "../../../contract";
import type { Vault } from "../../settings/openVault";
import type { AppApi } from "../appApi";
import type { App } from "../appStore";
import { maskSecrets, readableFolders, secretsOf } from "./access";
import { AppServer } from "./appServer";
import { type Launch, startProcess } from "./startProcess";

export type AppServers = ReturnType<typeof createAppServers>;

export function createAppServers(dataDir: string, vault: Vault, api: AppApi, changed: () => void) {
  const servers = new Map<string, AppServer>();
  /** the ids of apps that can't be started now, because their files or data are being changed */
  const held = new Set<string>();
  // Channels that already get events, so that a repeated request doesn't subscribe them twice.
  const following = new WeakSet<Duplex>();

  // Secrets and folders are looked up at each launch, so a changed secret reaches the app at its
  // next start.
  const launch = async (app: Pick<App, "manifest" | "dir" | "dataDir">, onMessage?: Launch["onMessage"]) =>
    startProcess({
      ...app,
      onMessage,
      secrets: secretsOf(app.manifest, vault),
      readable: await readableFolders(app.manifest, dataDir),
    });

  async function answerMessage(app: App, message: unknown, channel: Duplex): Promise<void> {
    const send = (answer: object) => channel.writable && channel.write(`${JSON.stringify(answer)}\n`);
    const type = isRecord(message) ? message.type : undefined;
    try {
      // Without `await`, a rejection would get past the `catch` below, and the app would get no
      // error.
      if (type !== "events") return await api.ask(app, type, message);
      if (!following.has(channel)) channel.once("close", api.followRuns(app, send));
      following.add(channel);
    } catch (error) {
      send({ type: "error", request: type, error: (error as Error).message });
    }
  }

  async function whileStopped(id: string, work?: () => Promise<void>): Promise<void> {
    // The server leaves the map and the id is held before the first `await`, so `of` can't hand
    // out a server in between.
    const server = servers.get(id);
    servers.delete(id);
    held.add(id);
    try {
      await server?.stop();
      await work?.();
    } finally {
      held.delete(id);
    }
  }

  return {
    peek: (id: string) => servers.get(id),
    of(app: App): AppServer {
      if (held.has(app.id)) throw new Error(hostText("appBeingChanged", { name: app.manifest.name }));
      const server: AppServer =
        servers.get(app.id) ??
        new AppServer({
          launch: async () => {
            // A caller may still have a server that has left the map. This keeps its `use` or a
            // retry from starting the process again.
            if (servers.get(app.id) !== server) throw new Error(`${app.manifest.name} was stopped.`);
            return launch(app, (message, channel) => void answerMessage(app, message, channel));
          },
          runsOn: app.manifest.detail.capabilities.notifications,
          changed,
        });
      servers.set(app.id, server);
      return server;
    },
    /** Stops the app's server, and keeps it from starting while `work` runs. */
    whileStopped,
    /** Starts the new version's server as a test, and stops it again. Throws if the server doesn't answer. */
    async tryOut(app: Pick<App, "manifest" | "dir" | "dataDir">): Promise<void> {
      if (app.manifest.serve.mode !== "node") return;
      // No `onMessage` is passed, so messages from the app get no answer during the test.
      const process = await launch(app);
      await process.answered.finally(process.stop);
    },
    mask: (app: App, text: string) => maskSecrets(text, Object.values(secretsOf(app.manifest, vault))),
    async close(): Promise<void> {
      await Promise.all([...servers.keys()].map((id) => whileStopped(id)));
    },
  };
}
