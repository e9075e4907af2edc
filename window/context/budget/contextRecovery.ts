import type { ToolEventContent } from "../../../contract";

/** The name under which the engine notes what it did about a full window. It is no call of the model. */
export const CONTEXT_RECOVERY_TOOL = "context_recovery";

export const isContextRecoveryEvent = ({ toolName, payload }: Partial<ToolEventContent>): boolean =>
  toolName === CONTEXT_RECOVERY_TOOL || payload?.name === CONTEXT_RECOVERY_TOOL;
