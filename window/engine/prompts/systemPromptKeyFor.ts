import { promptInputStore, type StudioMode } from "../../chat";
import { LogCategory, logger, useGlobalStore } from "../../core";
import type { PromptContext } from "./promptContext";
import type { PromptKey } from "./systemPromptTable";

const STUDIO_KEYS: Record<StudioMode, PromptKey> = { chat: "studio_chat", coworker: "studio_coworker" };

/** Turns of the studio run without task graphs. */
export const isStudioPromptKey = (key: PromptKey): boolean => Object.values(STUDIO_KEYS).includes(key);

/** Which agent a turn needs: by its part in a task graph, else by where its chat is. */
export function systemPromptKeyFor({ sessionId, additionalContext }: PromptContext): PromptKey {
  const role = additionalContext?.agentRole;
  if (role === "discovery") return "discovery_agent";
  if (role === "implementation") return "implementation_agent";
  try {
    if (!sessionId) return "coding_agent";
    const { hasInput, turnModesOf } = promptInputStore.getState();
    const { workspaceMode, studioMode } = turnModesOf(sessionId);
    // A chat before its first turn has no workspace mode yet, so that of its composer's window counts.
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
