import type { ChatNeeds } from "../chat";
import type { ContextNeeds } from "../context";
import { agentRegistry } from "./agents/agentRegistry";
import { handleUserMessage } from "./orchestration/handleUserMessage";
import { orchestrationService } from "./orchestration/orchestrationService";
import { readPrompt } from "./prompts/expandPrompt";
import { logHeapUsage } from "./runner/heapUsage";
import { parseResponseText } from "./stream/text/parseResponseText";

/** What rooms below this one need of it. They can't import it, so `window/shell/connect.ts` hands it to them. */

export const engineForChat = {
  readPrompt,
  handleUserMessage,
  updatePermissionModeForSession: orchestrationService.updatePermissionModeForSession,
  parseResponseText,
  getGroupNamingAgent: async () => agentRegistry.get("GroupNameGenerationAgent"),
} satisfies Partial<ChatNeeds>;

export const engineForContext = { logHeapUsage } satisfies Partial<ContextNeeds>;
