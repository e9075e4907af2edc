/*
 * Answers the windows' requests about MCP servers. Each request is resolved through the caller's
 * window to a project, and then to that project's set of servers, where a name leads to a
 * connection. Changes to a server's configuration go through `mcp` and name a place, which is a
 * name, a scope and a project, because the same name can exist in several scopes. Stored secrets
 * and sign-ins go through `store`, and the switches for tools through the agent's rules.
 */
import type { McpContent, McpResourceContent, McpServer, McpToolAnswer } from "../../contract";
import type { Agent } from "../agent/openAgent";
import type { Caller, RequestHandlers } from "../channels";
import { refuse } from "../channels/refuse";
import type { KnownProjects } from "../storage/knownProjects";
import type { WindowProjects } from "../windows/windowProjects";
import type { ServerPlace } from "./config/serverEntry";
import { idleRecord } from "./connection";
import type { Mcp } from "./openMcp";

interface McpServices {
  mcp: Mcp;
  agent: Agent;
  known: KnownProjects;
  projects: WindowProjects;
}

export function mcpChannels({ mcp, agent, known, projects }: McpServices) {
  const { store } = mcp;
  const rules = agent.mcpRules;

  const projectOf = (caller: Caller) => projects.of(caller.windowId);
  const serversOf = (caller: Caller) => mcp.of(projectOf(caller));
  // Gives the connection that is in effect for this name in the window's project. The handlers use
  // the result without checking for a missing server, unlike `mcp:get-server`, whose `find` may
  // come back empty.
  const named = async (caller: Caller, name: string) => (await serversOf(caller)).get(name);
  // A project given by its path replaces the window's own project, so a window can change a server
  // that belongs to another project.
  const placeOf = (caller: Caller, name: string, scope: ServerPlace["scope"], project?: string) => ({
    name,
    scope,
    project: project ? known.at(project) : projectOf(caller),
  });
  // Reads only what the project's servers have already reported. If `runningOf` has nothing for
  // the project, the list is empty and no servers are set up for it. `serverName` is added to each
  // item, since two servers can offer items of the same name.
  const listed = <Item>(caller: Caller, pick: (server: McpServer) => Item[]) =>
    (mcp.runningOf(projectOf(caller))?.all() ?? []).flatMap(({ record }) =>
      pick(record).map((item) => ({ ...item, serverName: record.name })),
    );

  // Changes to the roots are passed as functions of the current list. Adding a path first drops
  // its old entry, so a path added twice appears once, at the end and with the newer name.
  const requests = {
    "mcp:initialize": async (caller) => void (await serversOf(caller)),
    "mcp:get-servers": async (caller) => (await serversOf(caller)).records(),
    "mcp:get-file-fault": async (caller) => (await serversOf(caller)).fileFault,
    "mcp:get-server": async (caller, name, scope) => {
      const record = (await serversOf(caller)).find(name)?.record ?? null;
      // The record in effect answers a request without a scope or with the same scope. For another
      // scope, the stored entry is shown as an idle record, because the connection under this name
      // belongs to a different entry.
      if (!scope || record?.scope === scope) return record;
      const entry = await store.entryAt(placeOf(caller, name, scope));
      return entry ? idleRecord(entry) : null;
    },
    "mcp:connect-server": async (caller, name) => {
      const connection = await named(caller, name);
      // Waits for the attempt to finish, so that the record returned shows its outcome.
      await connection.connect({ byUser: true });
      return connection.record;
    },
    "mcp:disconnect-server": async (caller, name) => void (await (await named(caller, name)).disconnect()),
    "mcp:reconnect-server": async (caller, name) =>
      (await named(caller, name)).connect({ byUser: true, anew: true }),
    "mcp:refresh-server": async (caller, name) => (await named(caller, name)).refresh(),
    "mcp:enable-server": async (caller, name) => mcp.setEnabled((await named(caller, name)).entry, true),
    "mcp:disable-server": async (caller, name) => mcp.setEnabled((await named(caller, name)).entry, false),
    "mcp:add-server": async (caller, name, config, scope, project) => {
      const place = placeOf(caller, name, scope, project);
      await mcp.save(place, config, "add");
      // Another server of the same name can have precedence, for example one that is only for this project.
      // `get` then returns that server. The new one isn't used, and there is nothing to connect.
      const connection = (await mcp.of(place.project)).get(name);
      // The connection attempt isn't awaited here, so the window gets the record at once, possibly
      // before the server is connected.
      if (connection.entry.scope === scope) connection.connect({ byUser: true });
      return connection.record;
    },
    "mcp:update-server": (caller, name, config, scope, project) =>
      mcp.save(placeOf(caller, name, scope, project), config, "update"),
    "mcp:remove-server": (caller, name, scope, project) => mcp.remove(placeOf(caller, name, scope, project)),
    "mcp:cancel-auth": async (caller, name) => {
      const connection = await named(caller, name);
      // A cancellation can arrive after the sign-in has finished. The check keeps it from
      // disconnecting a server that is connected by then.
      if (connection.record.status === "authenticating") await connection.disconnect();
    },
    "mcp:clear-auth-tokens": async (caller, name) => store.setSignIn((await named(caller, name)).entry, {}),
    ...refuse("Signing in to a built-in MCP server", [
      "mcp:trigger-sign-in",
      "mcp:get-sign-in-status",
      "mcp:sign-out",
    ]),

    "mcp:get-all-tools": (caller) => listed(caller, ({ tools }) => tools),
    "mcp:get-all-resources": (caller) => listed(caller, ({ resources }) => resources),
    "mcp:get-all-prompts": (caller) => listed(caller, ({ prompts }) => prompts),
    "mcp:call-tool": async (caller, server, name, args) => {
      // Refuses before the connection is looked up, so a tool that is switched off can't be called
      // through a window either.
      if (rules.isOff(server, name)) throw new Error(`The tool "${name}" is switched off.`);
      return (await named(caller, server)).request<McpToolAnswer>("tools/call", { name, arguments: args });
    },
    "mcp:read-resource": async (caller, server, uri) => {
      const connection = await named(caller, server);
      const { contents = [] } = await connection.request<{ contents?: McpResourceContent[] }>(
        "resources/read",
        { uri },
      );
      // Only `text` is masked. Contents without text, or with an empty one, keep that value.
      return contents.map((one) => ({ ...one, text: one.text && connection.filled.maskAnswer(one.text) }));
    },
    "mcp:get-prompt": async (caller, server, name, args) => {
      const connection = await named(caller, server);
      const answer = await connection.request<{ messages: { content: McpContent }[] }>("prompts/get", {
        name,
        arguments: args,
      });
      // The reviver visits every nested value, so it masks each string under the key `text` at any
      // depth, for example in `messages[0].content.text` and also in a resource inside `content`.
      // It builds a new object and leaves the received answer as it was.
      return JSON.parse(JSON.stringify(answer), (key, value) =>
        key === "text" && typeof value === "string" ? connection.filled.maskAnswer(value) : value,
      ) as typeof answer;
    },

    "mcp:get-permissions": () => rules.list(),
    "mcp:set-permission": (_caller, pattern, action) => {
      // This can only switch tools off. It can't allow them, since `pattern` names a tool's server only by its name,
      // and another server could later get the same name.
      if (action !== "deny") throw new Error("A tool can only be allowed when the agent asks to use it.");
      return rules.switchOff(pattern);
    },
    "mcp:remove-permission": (_caller, pattern) => rules.remove(pattern),

    "mcp:set-secrets": async (caller, name, secrets, keysToRemove, scope) => {
      // With a scope, the secrets go to exactly that place, even if another server of this name
      // has precedence. Without one, they go to the entry in effect.
      const place = scope ? placeOf(caller, name, scope) : (await named(caller, name)).entry;
      await store.setSecrets(place, secrets, keysToRemove ?? []);
    },
    "mcp:get-secret-keys": async (caller, name) =>
      Object.keys(store.secrets((await named(caller, name)).entry)),
    "mcp:get-secrets": async (caller, name) => store.secrets((await named(caller, name)).entry),
    "mcp:delete-secrets": async (caller, name) => {
      const { entry } = await named(caller, name);
      // Adds nothing and names every stored key for removal.
      await store.setSecrets(entry, {}, Object.keys(store.secrets(entry)));
    },

    "mcp:get-roots": async (caller) => (await serversOf(caller)).roots(),
    "mcp:set-roots": async (caller, roots) => (await serversOf(caller)).changeRoots(() => roots),
    "mcp:add-root": async (caller, path, name) =>
      (await serversOf(caller)).changeRoots((added) => [
        ...added.filter((root) => root.path !== path),
        { path, name },
      ]),
    "mcp:remove-root": async (caller, path) =>
      (await serversOf(caller)).changeRoots((added) => added.filter((root) => root.path !== path)),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
