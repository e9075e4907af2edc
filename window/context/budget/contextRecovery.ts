import type { ToolEventContent } from "../../../contract";

/**
 * The tool name of notes about a full context window. The engine writes these notes itself; the model calls no such
 * tool.
 */
export const CONTEXT_RECOVERY_TOOL = "context_recovery";

export const isContextRecoveryEvent = ({ toolName, payload }: Partial<ToolEventContent>): boolean =>
  toolName === CONTEXT_RECOVERY_TOOL || payload?.name === CONTEXT_RECOVERY_TOOL;
