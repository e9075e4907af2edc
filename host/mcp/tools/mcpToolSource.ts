import type { McpToolAnswer } from "../../../contract";
import { textTokens } from "../../agent/loop/tokenSize";
import type { McpRules } from "../../agent/permissions/mcpRules";
import { type Tool, ToolError } from "../../agent/tools/tool";
import type { ToolSource } from "../../agent/tools/toolTable";
import type { ModelMessage } from "../../models/modelCall";
import type { Project } from "../../storage/knownProjects";
import type { Threads } from "../../threads/threads";
import type { ServerTool } from "../client/session";
import type { Connection } from "../connection";
import type { Mcp } from "../openMcp";
import { repairTools } from "./repairTools";
import { serverTool } from "./serverTool";
import { toolSearch, toolsKnownIn } from "./toolSearch";

/**
 * The tools of all MCP servers together may take this share of the model's context window. If they take more, the model
 * only gets a tool with which it can search for them.
 */
const LARGEST_SHARE = 0.1;

/** Offers the agent the tools of the project's MCP servers, except those that the user has switched off. */
function createServerToolSource(mcp: Mcp, rules: McpRules, threads: Threads): ToolSource {
  const made = new WeakMap<ServerTool, { tool: Tool; tokens: number }>();
  /** the abort signals of the turns that have requested tools before; a turn is the work on one message of a chat */
  const turns = new WeakSet<AbortSignal>();
  /** for each chat, the names of the tools that the model has found by searching */
  const foundByChat = new Map<string | undefined, Set<string>>();
  const readBefore = new WeakSet<readonly ModelMessage[]>();

  function toolOf(connection: Connection, listed: ServerTool) {
    const known = made.get(listed);
    if (known) return known;
    const server = connection.entry.name;
    const id = mcp.store.serverIdOf(connection.entry);
    const tool = serverTool(
      {
        name: server,
        id,
        instructions: connection.record.instructions,
        // The connection is looked up again, since it may have ended while the user was asked for consent.
        call: async (name, input, { project, signal }) => {
          const current = (await mcp.forAgent(project)).get(server);
          if (mcp.store.serverIdOf(current.entry) !== id)
            throw new ToolError(`"${server}" is another server by now. Make the call again.`);
          return current.request<McpToolAnswer>("tools/call", { name, arguments: input }, signal);
        },
        mask: (text) => connection.filled.maskAnswer(text),
      },
      listed,
      rules,
      threads,
    );
    const sized = {
      tool,
      tokens: textTokens(JSON.stringify([tool.name, tool.description, tool.parameters])),
    };
    made.set(listed, sized);
    return sized;
  }

  async function connectionsFor(project: Project, run: AbortSignal | undefined): Promise<Connection[]> {
    // Without `run`, the caller only wants to count the tokens of the tools. No server is started for that.
    if (!run) return mcp.runningOf(project)?.all() ?? [];
    const servers = await mcp.forAgent(project);
    // At the first request of a turn, all failed servers are tried again. At later requests, only those that
    // failed while they were in use are tried again.
    const isNewTurn = !turns.has(run);
    turns.add(run);
    const again = servers.tryAgain({ onlyLost: !isNewTurn });
    const awaited = isNewTurn ? servers.all().filter(({ record }) => record.status === "connecting") : again;
    await Promise.all(awaited.map((one) => one.settledFor(run)));
    return servers.all();
  }

  return async ({ project, chatId, preset, signal, conversation = [] }) => {
    if (!project) return [];
    const connections = (await connectionsFor(project, signal)).filter(({ tools }) => tools.length);
    const all = connections.flatMap((connection) =>
      connection.tools
        .filter(({ name }) => !rules.isOff(connection.entry.name, name))
        .map((listed) => toolOf(connection, listed)),
    );
    const tools = all.map(({ tool }) => tool);
    const tokens = all.reduce((sum, one) => sum + one.tokens, 0);
    const room = (preset.max_tokens || Number.POSITIVE_INFINITY) * LARGEST_SHARE;
    if (tokens <= room) return tools;
    const found = foundByChat.get(chatId) ?? new Set();
    foundByChat.set(chatId, found);
    if (!readBefore.has(conversation)) {
      readBefore.add(conversation);
      addKnown(found, conversation, all, room);
    }
    const names = connections.map(({ entry }) => entry.name);
    return [toolSearch(tools, names, found), ...tools.filter(({ name }) => found.has(name))];
  };
}

/**
 * Adds to `found` the tools that the model has already called or found in this conversation, as far as
 * there's room. They can be missing there for two reasons: the host was restarted, or the chat's earlier
 * model had room for all tools and didn't have to search.
 */
function addKnown(
  found: Set<string>,
  conversation: readonly ModelMessage[],
  all: { tool: Tool; tokens: number }[],
  room: number,
): void {
  const sizes = new Map(all.map(({ tool, tokens }) => [tool.name, tokens]));
  let left = [...found].reduce((left, name) => left - (sizes.get(name) ?? 0), room);
  for (const name of toolsKnownIn(conversation)) {
    const size = sizes.get(name);
    if (size === undefined || found.has(name)) continue;
    if (left <= 0) return;
    left -= size;
    found.add(name);
  }
}

export function createMcpToolSource(...needs: Parameters<typeof createServerToolSource>): ToolSource {
  const [mcp] = needs;
  const repair = repairTools(mcp);
  const ofServers = createServerToolSource(...needs);
  return async (user) => {
    const offered = await ofServers(user);
    const servers = (user.project && mcp.runningOf(user.project)?.all()) || [];
    return [...withMissing(repair, servers), ...offered];
  };
}

/** Tells the model of servers that should run but don't. Otherwise it wouldn't know that their tools are missing. */
function withMissing([status, ...others]: Tool[], servers: Connection[]): Tool[] {
  const names = servers
    .filter(({ entry, record }) => entry.state === "on" && !["ready", "disconnected"].includes(record.status))
    .map(({ entry }) => `"${entry.name}"`);
  if (!names.length) return [status, ...others];
  const news = `These configured servers don't run, so their tools are missing: ${names.join(", ")}. ${status.name} tells why. If the task needs one of them, say so in your answer.`;
  return [{ ...status, notes: `${status.notes}\n\n${news}` }, ...others];
}
