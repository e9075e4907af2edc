/** Finds the kind of a tool by its name. For a tool of an MCP server, only the last part of the name counts. */

export interface ParsedToolName {
  isMcp: boolean;
  serverName: string;
  toolName: string;
  displayToolName: string;
}

const MCP_START = "mcp__";

export function parseMcpToolName(name: unknown): ParsedToolName {
  const whole = String(name ?? "");
  const words = (text: string) => text.replace(/[_-]+/g, " ");
  const rest = whole.slice(MCP_START.length);
  const end = rest.indexOf("__");
  const [serverName, toolName] = [rest.slice(0, end), rest.slice(end + 2)];
  if (!whole.toLowerCase().startsWith(MCP_START) || end < 0 || !serverName || !toolName)
    return { isMcp: false, serverName: "", toolName: whole, displayToolName: words(whole) };
  return { isMcp: true, serverName, toolName, displayToolName: words(toolName) };
}

export const baseToolName = (name: unknown): string => parseMcpToolName(name).toolName;
export const normalizedToolName = (name: unknown): string => baseToolName(name).toLowerCase();

const READ_TOOLS = new Set(["read", "readfile", "read_file", "readrange", "read_range"]);
const EDIT_OR_WRITE_TOOLS = new Set(["edit", "write"]);
const BASH_TOOLS = new Set(["bash", "safe_bash"]);
const TASK_OUTPUT_TOOLS = new Set(["checktaskoutput", "waitfortask", "spawnagent"]);
export const ALWAYS_EVICTABLE_TOOLS = new Set(["grep", "glob", "browsersnapshot"]);
/** The results of these tools stay in every request: the model can't get them again, or always needs them. */
const NEVER_EVICTED_TOOLS = new Set(
  `invoke_skill write edit notebookedit askuserquestion reportfinding reportblocked submitrevisionverdict websearch tool_search
  openbrowsertab browsersetviewport browserclearmemory listtasks stoptask messageagent startnewchat mcp_server_add
  mcp_server_remove mcp_server_list mcp_server_status inspectdagtask createplan createtask updatetask completetask
  skiptask resetplan reportdiscovery resolvedagtask`.split(/\s+/),
);

export const isSkillTool = (name: unknown): boolean => normalizedToolName(name) === "invoke_skill";
export const isQuestionTool = (name: unknown): boolean => normalizedToolName(name) === "askuserquestion";
export const isOutlineTool = (name: unknown): boolean => normalizedToolName(name) === "browsersnapshot";
export const isReadTool = (name: unknown): boolean => READ_TOOLS.has(normalizedToolName(name));
/** An MCP server's tool named "edit" or "write" doesn't count, since it changes no file that can be shown. */
export const isEditOrWriteTool = (name: unknown): boolean =>
  EDIT_OR_WRITE_TOOLS.has(String(name ?? "").toLowerCase());
export const isBashTool = (name: unknown): boolean => BASH_TOOLS.has(normalizedToolName(name));
export const isTaskOutputTool = (name: unknown): boolean => TASK_OUTPUT_TOOLS.has(normalizedToolName(name));
export const isNeverEvictedTool = (name: unknown): boolean => {
  const normalized = normalizedToolName(name);
  return NEVER_EVICTED_TOOLS.has(normalized) || normalized.startsWith("mcp_server_");
};
