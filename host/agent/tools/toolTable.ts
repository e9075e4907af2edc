import { type ModelPreset, PermissionMode } from "../../../contract";
import type { Actor } from "../actor";
import type { Tool } from "./tool";

/** All tools there are. Other parts of the program add theirs. */
export interface ToolTable {
  add(...tools: Tool[]): void;
  all(): Tool[];
  /** those that a chat or an agent can use now */
  offer(
    actor: Pick<Actor, "mode" | "agent" | "models">,
    preset: Pick<ModelPreset, "enableWebSearch">,
  ): Tool[];
}

/** Agents work alone: they start no others and open nothing on the screen. */
const NOT_FOR_AGENTS = new Set(["SpawnAgent", "MessageAgent", "StartNewChat", "OpenBrowserTab"]);

export function createToolTable(tools: Tool[]): ToolTable {
  const table = [...tools];
  return {
    add: (...more) => void table.push(...more),
    all: () => table,
    offer: ({ mode, agent, models }, preset) => {
      const onlyReads = mode() === PermissionMode.ReadOnly;
      return table
        .filter((tool) => !onlyReads || tool.readsOnly || tool.inReadOnlyChats)
        .filter(({ name }) => !agent || !NOT_FOR_AGENTS.has(name))
        .filter(({ name }) => name !== "SearchWeb" || preset.enableWebSearch !== false)
        .map((tool) => (models && tool.describe ? { ...tool, description: tool.describe(models) } : tool));
    },
  };
}
