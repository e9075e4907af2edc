/*
 * Measures the fixed instructions of a request by building the system prompt and counting its
 * tokens. In agentic mode the host also counts the tools, and the two numbers are added. The other
 * modes have just the prompt, which needs a project and counts as 0 without one.
 */
import type { ModelPreset } from "../../../contract";
import type { WorkflowMode } from "../../chat";
import { estimateTokensForTextCached, PromptBuilder } from "../../context";
import { stripApiKey, useGlobalStore } from "../../core";
import { buildAgenticSystemPrompt, isStudioPromptKey, systemPromptKeyFor } from "../../engine";
import { isSkillSearchMode } from "../../extensions";

export interface MeasuredTemplate {
  chatId: string;
  projectPath: string | null;
  projectDescription: string;
  workflowMode: WorkflowMode;
  preset: ModelPreset | null;
}

/** The tokens of the system prompt and of the agent's tools. */
export async function measureTemplate(template: MeasuredTemplate): Promise<number> {
  const { projectPath, projectDescription, workflowMode } = template;
  // This comes before the check for a project, since the agent's prompt is also measured without
  // one.
  if (workflowMode === "agentic") return measureAgent(template);
  if (!projectPath) return 0;
  return estimateTokensForTextCached(
    PromptBuilder.buildSystemPrompt({ currentPath: projectPath, appDescription: projectDescription }),
  );
}

/**
 * Reads the global settings at the time of the call and doesn't follow them. The caller has to
 * measure again when they change, which the tracker does through its dependencies.
 */
async function measureAgent(template: MeasuredTemplate): Promise<number> {
  const { chatId, projectPath, projectDescription, preset } = template;
  const { enableGitHubIssueCreation, enableDAGOrchestration, autoCommitEnabled, enableWebSearch } =
    useGlobalStore.getState();
  const prompt = await buildAgenticSystemPrompt({
    projectPath: projectPath ?? undefined,
    additionalContext: { projectDescription },
    settings: { enableGitHubIssueCreation, enableDAGOrchestration, autoCommitEnabled },
  });
  const [promptTokens, toolTokens] = await Promise.all([
    estimateTokensForTextCached(prompt),
    window.hostAPI.estimateAssembledToolTokens({
      projectDir: projectPath ?? undefined,
      chatId,
      disableDAGTools:
        !enableDAGOrchestration || isStudioPromptKey(systemPromptKeyFor({ sessionId: chatId })),
      skillSearch: isSkillSearchMode(),
      contextWindow: preset?.max_tokens,
      ...(preset && { modelPreset: { ...stripApiKey(preset), enableWebSearch } }),
    }),
  ]);
  // A missing or NaN count from the host adds nothing, so the sum stays a number.
  return promptTokens + (toolTokens || 0);
}
