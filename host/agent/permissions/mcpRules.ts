import { join } from "node:path";
import { ALL_MCP_TOOLS, type McpPermissionRule, mcpPattern, type PermissionInfo } from "../../../contract";
import { createSaver } from "../../storage/createSaver";
import { readRecordFile } from "../../storage/readRecordFile";

type ToolCall = Extract<PermissionInfo, { type: "mcp_tool" }>;

/**
 * Knows which tools of MCP servers are switched off, and which may run without asking the user. Each rule has a
 * pattern, which names one tool, all tools of a server, or all tools.
 *
 * When the user allows a tool, this is stored with the id of the tool's server. If it were stored with the server's
 * name, another server could take that name and use the permission.
 */
export interface McpRules {
  list(): McpPermissionRule[];
  isOff(server: string, tool: string): boolean;
  switchOff(pattern: string): Promise<void>;
  isAllowed(call: ToolCall): boolean;
  allow(call: ToolCall): Promise<void>;
  /** removes all rules with this pattern, both those that switch tools off and those that allow them */
  remove(pattern: string): Promise<void>;
  /**
   * forgets which tools were allowed for the servers whose ids begin with `idStart`, since these servers were removed
   * or changed
   */
  forgetServers(idStart: string): Promise<void>;
  onChange(listener: () => void): void;
}

export async function openMcpRules(dataDir: string, reportDamage: (what: string) => void): Promise<McpRules> {
  const offPath = join(dataDir, "mcp-permissions.json");
  const allowedPath = join(dataDir, "mcp-allowed-tools.json");
  const [storedOff, storedAllowed] = await Promise.all([
    readRecordFile(offPath, reportDamage, { "*": "string" }),
    readRecordFile(allowedPath, reportDamage, { "*": ["string"] }),
  ]);
  // The "allow" rules in older files are ignored, since they don't contain the server's id.
  const off = new Set(Object.keys(storedOff).filter((pattern) => storedOff[pattern] === "deny"));
  /** Maps a server's id to the patterns of its allowed tools. */
  const allowed = new Map(Object.entries(storedAllowed as Record<string, string[]>));
  const saveOff = createSaver(offPath, () =>
    JSON.stringify(Object.fromEntries([...off].map((pattern) => [pattern, "deny"])), null, 2),
  );
  const saveAllowed = createSaver(allowedPath, () => JSON.stringify(Object.fromEntries(allowed), null, 2));

  const listeners: (() => void)[] = [];
  const changed = async () => {
    for (const listener of listeners) listener();
    await Promise.all([saveOff(), saveAllowed()]);
  };
  const setAllowed = (id: string, patterns: string[]) =>
    patterns.length ? allowed.set(id, patterns) : allowed.delete(id);

  const isOff = (server: string, tool: string) =>
    [ALL_MCP_TOOLS, mcpPattern(server), mcpPattern(server, tool)].some((pattern) => off.has(pattern));
  return {
    list: () => [
      ...[...off].map((pattern) => ({ pattern, action: "deny" as const })),
      ...[...new Set([...allowed.values()].flat())]
        .filter((pattern) => !off.has(pattern))
        .map((pattern) => ({ pattern, action: "allow" as const })),
    ],
    isOff,
    async switchOff(pattern) {
      if (typeof pattern !== "string") throw new Error("A rule needs a pattern.");
      off.add(pattern);
      return changed();
    },
    isAllowed: ({ serverId, serverName, toolName }) =>
      !isOff(serverName, toolName) &&
      (allowed.get(serverId)?.includes(mcpPattern(serverName, toolName)) ?? false),
    async allow({ serverId, serverName, toolName }) {
      const pattern = mcpPattern(serverName, toolName);
      // A tool that was switched off while the user was asked for consent stays off.
      if (isOff(serverName, toolName) || allowed.get(serverId)?.includes(pattern)) return;
      allowed.set(serverId, [...(allowed.get(serverId) ?? []), pattern]);
      return changed();
    },
    remove(pattern) {
      off.delete(pattern);
      for (const [id, patterns] of [...allowed])
        setAllowed(
          id,
          patterns.filter((other) => other !== pattern),
        );
      return changed();
    },
    async forgetServers(idStart) {
      const ids = [...allowed.keys()].filter((id) => id.startsWith(idStart));
      if (!ids.length) return;
      for (const id of ids) allowed.delete(id);
      return changed();
    },
    onChange: (listener) => void listeners.push(listener),
  };
}
