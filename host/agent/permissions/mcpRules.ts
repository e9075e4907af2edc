import { join } from "node:path";
import { ALL_MCP_TOOLS, type McpPermissionRule, mcpPattern } from "../../../contract";
import { createSaver } from "../../storage/createSaver";
import { readRecordFile } from "../../storage/readRecordFile";

type Action = McpPermissionRule["action"];

/** Which tools of MCP servers are switched off, and which run unasked. They hold in every project. */
export interface McpRules {
  list(): McpPermissionRule[];
  /** any rule that denies wins */
  actionFor(server: string, tool: string): Action | undefined;
  set(pattern: string, action: Action): Promise<void>;
  remove(pattern: string): Promise<void>;
  onChange(listener: () => void): void;
}

export async function openMcpRules(dataDir: string, reportDamage: (what: string) => void): Promise<McpRules> {
  const path = join(dataDir, "mcp-permissions.json");
  const rules = new Map(
    Object.entries((await readRecordFile(path, reportDamage, { "*": "string" })) as Record<string, Action>),
  );
  const save = createSaver(path, () => JSON.stringify(Object.fromEntries(rules), null, 2));
  const listeners: (() => void)[] = [];
  const changed = () => {
    for (const listener of listeners) listener();
    return save();
  };
  return {
    list: () => [...rules].map(([pattern, action]) => ({ pattern, action })),
    actionFor(server, tool) {
      const actions = [ALL_MCP_TOOLS, mcpPattern(server), mcpPattern(server, tool)].map((one) =>
        rules.get(one),
      );
      return (["deny", "allow"] as const).find((action) => actions.includes(action));
    },
    async set(pattern, action) {
      if (typeof pattern !== "string" || (action !== "allow" && action !== "deny"))
        throw new Error("A rule needs a pattern, and allows or denies.");
      rules.set(pattern, action);
      return changed();
    },
    remove(pattern) {
      rules.delete(pattern);
      return changed();
    },
    onChange: (listener) => void listeners.push(listener),
  };
}
