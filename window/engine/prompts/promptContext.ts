import type { AgentContext } from "../agents/types";

/** The values from which a system prompt is built. Without a chat, it's the coding agent's prompt. */
export type PromptContext = Partial<
  Pick<AgentContext, "sessionId" | "projectPath" | "settings" | "additionalContext">
>;
