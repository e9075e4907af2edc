/*
 * Bundles engine functions into one object that is checked against part of `ChatNeeds`, while
 * `satisfies` keeps each member's exact type.
 */
import type { ChatNeeds } from "../chat";
import { agentRegistry } from "./agents/agentRegistry";
import { handleUserMessage } from "./orchestration/handleUserMessage";
import { orchestrationService } from "./orchestration/orchestrationService";
import { readPrompt } from "./prompts/expandPrompt";
import { parseResponseText } from "./stream/text/parseResponseText";

/** Functions for folders that can't import this one. `window/shell/connect.ts` passes them on. */

export const engineForChat = {
  readPrompt,
  handleUserMessage,
  updatePermissionModeForSession: orchestrationService.updatePermissionModeForSession,
  parseResponseText,
  // The agent is looked up at each call, since the registry is empty until `registerAgents` has
  // run; before that, the promise resolves to undefined.
  getGroupNamingAgent: async () => agentRegistry.get("GroupNameGenerationAgent"),
} satisfies Partial<ChatNeeds>;
