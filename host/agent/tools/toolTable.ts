import { type ModelPreset, PermissionMode } from "../../../contract";
import { firstUse } from "../../channels/firstUse";
import type { ModelMessage } from "../../models/modelCall";
import type { Actor } from "../actor";
import type { Tool } from "./tool";

/**
 * The one that gets tools: a chat, or an agent that a chat has started. Some fields are missing if no chat is running:
 * the tools are then only listed to show how many tokens they take.
 */
export interface ToolUser
  extends Pick<Actor, "mode" | "agent" | "models" | "options">,
    Partial<Pick<Actor, "chatId" | "project" | "page">> {
  preset: Partial<ModelPreset>;
  /** the messages with which the run began; if MCP tools were used in them, these tools are offered again */
  conversation?: readonly ModelMessage[];
  /** aborted when the run is stopped; a source that is waiting for something should then stop waiting */
  signal?: AbortSignal;
}

/**
 * Each part of the program that has tools for models adds a `ToolSource`. The source returns the tools that the given
 * chat or agent can have now. It's called before every request to a model, so it must be quick.
 */
export type ToolSource = (user: ToolUser) => Tool[] | Promise<Tool[]>;

export function onFirstUse(load: () => Promise<ToolSource>): ToolSource {
  const source = firstUse(load);
  return async (user) => (await source())(user);
}

/** Takes tools away from some chats and agents, or gives them other tools instead. */
export type ToolRule = (tools: Tool[], user: ToolUser) => Tool[] | Promise<Tool[]>;

/** Knows all tools, and which chats get them. If a model calls a tool that it wasn't offered, the call is refused. */
export interface ToolTable {
  addSource(source: ToolSource): void;
  /** a rule gets the tools of all sources; rules run in the order in which they were added */
  addRule(rule: ToolRule): void;
  /** returns the tools that a chat or agent can use now; if two tools have the same name, only the first is returned */
  offer(user: ToolUser): Promise<Tool[]>;
}

/**
 * An agent that a chat has started works alone. So it gets no tools to ask the user, or to manage chats, agents and
 * routines (tasks that run at set times).
 */
const NOT_FOR_AGENTS = new Set([
  "AskUserQuestion",
  "SpawnAgent",
  "MessageAgent",
  "StartNewChat",
  "CreateRoutine",
  "ListRoutines",
  "UpdateRoutine",
  "DeleteRoutine",
  "RunRoutine",
  "mcp_server_status",
  "mcp_server_diagnose",
  "mcp_server_reconnect",
  "mcp_server_configure",
]);

export function createToolTable(builtIn: ToolSource): ToolTable {
  const sources = [builtIn];
  const rules: ToolRule[] = [];
  return {
    addSource: (source) => void sources.push(source),
    addRule: (rule) => void rules.push(rule),
    async offer(user) {
      const byName = new Map<string, Tool>();
      for (const tool of (await Promise.all(sources.map((source) => source(user)))).flat())
        if (!byName.has(tool.name)) byName.set(tool.name, tool);
      let tools = [...byName.values()];
      for (const rule of rules) tools = await rule(tools, user);
      // This comes last, so that no rule can offer a tool that the chat's permission mode forbids.
      return withinRights(tools, user);
    },
  };
}

export const isInMode = (mode: PermissionMode, { readsOnly, inReadOnlyChats }: Tool): boolean =>
  mode !== PermissionMode.ReadOnly || readsOnly === true || inReadOnlyChats === true;

function withinRights(tools: Tool[], { mode, agent, models, preset }: ToolUser): Tool[] {
  return tools
    .filter((tool) => isInMode(mode(), tool))
    .filter(({ name }) => !agent || !NOT_FOR_AGENTS.has(name))
    .filter(({ name }) => name !== "SearchWeb" || preset.enableWebSearch !== false)
    .map((tool) => (models && tool.describe ? { ...tool, description: tool.describe(models) } : tool));
}
