import type { McpToolAnswer } from "../../contract";
import type { McpRules } from "../agent/permissions/mcpRules";
import type { ToolSource } from "../agent/tools/toolTable";
import { pause } from "../async/linkedAbort";
import type { Session } from "../mcp/client/session";
import { reachInThread } from "../mcp/reachInThread";
import { serverTool } from "../mcp/tools/serverTool";
import { behindSocket } from "../models/localServers";
import type { Threads } from "../threads/threads";
import { type App, type AppStore, appServerId } from "./appStore";
import type { AppServer } from "./server/appServer";
import type { AppServers } from "./server/appServers";

const WAIT_FOR_TOOLS_MS = 5000;

/**
 * The server of an app can have tools for the agent. This function offers the tools of all enabled apps. An app's list
 * of tools is stored, so that its server doesn't have to start each time.
 */
export function createAppToolSource(
  store: AppStore,
  servers: AppServers,
  rules: McpRules,
  threads: Threads,
): ToolSource {
  const asked = new WeakSet<AppServer>();

  async function withSession<Result>(
    appId: string,
    work: (session: Session) => Promise<Result>,
  ): Promise<Result> {
    // The app may have been switched off while the user was asked for consent.
    const app = store.get(appId);
    if (!app?.manifest.mcp || app.state.disabled) throw new Error(`The app "${appId}" isn't available.`);
    const { state, manifest } = app;
    return servers.of(app).use(async (socket) => {
      const session = await reachInThread({
        config: behindSocket({ type: "http", url: `http://localhost${manifest.mcp}` }),
        socket,
        cwd: app.dir,
        signal: new AbortController().signal,
        // These functions do nothing, since apps need no sign-in and don't use these features of MCP.
        vault: { read: async () => ({}), write: async () => {} },
        maySignIn: async () => false,
        onSigningIn: async () => {},
        roots: async () => [],
        onListChanged: () => {},
        onClosed: () => {},
      });
      if ("error" in session) throw new Error(session.error);
      try {
        const { tools } = await session.list();
        const isNew = JSON.stringify(tools) !== JSON.stringify(state.tools);
        state.tools = tools;
        if (isNew) await store.save();
        return await work(session);
      } finally {
        await session.close();
      }
    });
  }

  /**
   * Asks an app for its tools, once for each `AppServer`. An app gets a new `AppServer` after it was changed
   * or switched off.
   */
  async function ask(app: App): Promise<void> {
    const server = servers.of(app);
    if (asked.has(server)) return;
    asked.add(server);
    // If an app doesn't answer, for example because it isn't finished yet, it's asked again next time.
    await withSession(app.id, async () => {}).catch(() => asked.delete(server));
  }

  return async ({ signal }) => {
    const apps = store.all().filter(({ manifest, state }) => manifest.mcp && !state.disabled);
    // Asking an app for its tools starts its server. So an app is only asked if its tools aren't known or may
    // have changed. Without a `signal`, the caller only wants to count tokens, and no app is asked.
    const unknown = apps.filter(({ state, isLocal }) => signal && (!state.tools || isLocal));
    if (signal && unknown.length > 0)
      await Promise.race([
        Promise.allSettled(unknown.map(ask)),
        pause(WAIT_FOR_TOOLS_MS, signal).catch(() => {}),
      ]);
    return apps.flatMap((app) => {
      const name = `app-${app.id}`;
      return (app.state.tools ?? [])
        .filter((tool) => !rules.isOff(name, tool.name))
        .map((tool) =>
          serverTool(
            {
              name,
              id: appServerId(app.id, app.state.label),
              call: (toolName, input, { signal }) =>
                withSession(app.id, (session) =>
                  session.request<McpToolAnswer>("tools/call", { name: toolName, arguments: input }, signal),
                ),
              mask: (text) => servers.mask(app, text),
            },
            tool,
            rules,
            threads,
          ),
        );
    });
  };
}
