import { promptInputStore, type StudioMode } from "../../chat";
import { LogCategory, logger, useGlobalStore } from "../../core";
import type { PromptContext } from "./promptContext";
import type { PromptKey } from "./systemPromptTable";

const STUDIO_KEYS: Record<StudioMode, PromptKey> = { chat: "studio_chat", coworker: "studio_coworker" };

/** Whether this is a prompt of the studio, where task graphs are turned off. */
export const isStudioPromptKey = (key: PromptKey): boolean => Object.values(STUDIO_KEYS).includes(key);

/** Chooses the prompt by the agent's role in a task graph, or else by the chat's workspace: code or studio. */
export function systemPromptKeyFor({ sessionId, additionalContext }: PromptContext): PromptKey {
  const role = additionalContext?.agentRole;
  if (role === "discovery") return "discovery_agent";
  if (role === "implementation") return "implementation_agent";
  try {
    if (!sessionId) return "coding_agent";
    const { hasInput, turnModesOf } = promptInputStore.getState();
    const { workspaceMode, studioMode } = turnModesOf(sessionId);
    // Before its first turn, a chat has no workspace mode yet, so the window's current one is used.
    const home = workspaceMode ?? (hasInput(sessionId) ? useGlobalStore.getState().workspaceMode : "code");
    return home === "studio" ? STUDIO_KEYS[studioMode] : "coding_agent";
  } catch (error) {
    logger.warn(
      LogCategory.CHAT,
      "[buildAgenticSystemPrompt] Could not read the Studio composer mode: {}",
      String(error),
    );
    return "coding_agent";
  }
}
