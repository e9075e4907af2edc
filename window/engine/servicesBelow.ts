/*
 * Gathers the engine's functions that the chat and context layers need, so that they can be handed
 * over without those layers importing the engine. `satisfies` checks each object against the needs
 * but allows it to cover a part of them.
 */
import type { ChatNeeds } from "../chat";
import type { ContextNeeds } from "../context";
import { agentRegistry } from "./agents/agentRegistry";
import { handleUserMessage } from "./orchestration/handleUserMessage";
import { orchestrationService } from "./orchestration/orchestrationService";
import { readPrompt } from "./prompts/expandPrompt";
import { logHeapUsage } from "./runner/heapUsage";
import { parseResponseText } from "./stream/text/parseResponseText";

/** For `connectChat`. */
export const engineForChat = {
  readPrompt,
  handleUserMessage,
  updatePermissionModeForSession: orchestrationService.updatePermissionModeForSession,
  parseResponseText,
  // Looks the agent up on each call, not when this module loads.
  getGroupNamingAgent: async () => agentRegistry.get("GroupNameGenerationAgent"),
} satisfies Partial<ChatNeeds>;

/** For `connectContext`. */
export const engineForContext = { logHeapUsage } satisfies Partial<ContextNeeds>;
