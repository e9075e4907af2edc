import type { AgentContext } from "../agents/types";

/** What a system prompt is made from. Without a chat it is the coding agent's. */
export type PromptContext = Partial<
  Pick<AgentContext, "sessionId" | "projectPath" | "settings" | "additionalContext">
>;
