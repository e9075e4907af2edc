import type { ToolEventContent } from "../../../contract";

/** The tool name of the engine's own notes about a full context window. The model never calls this tool. */
export const CONTEXT_RECOVERY_TOOL = "context_recovery";

export const isContextRecoveryEvent = ({ toolName, payload }: Partial<ToolEventContent>): boolean =>
  toolName === CONTEXT_RECOVERY_TOOL || payload?.name === CONTEXT_RECOVERY_TOOL;
