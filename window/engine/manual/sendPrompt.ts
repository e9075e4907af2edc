import type { ChatMessage, FileAttachment, ModelPreset } from "../../../contract";
import { chatStore } from "../../chat";
import { PromptBuilder } from "../../context";
import { useGlobalStore } from "../../core";
import { resolveEffectiveMainPreset, toMediaCapabilities } from "../../models/catalogue";
import { createLoop } from "../runner/createLoop";
import { classifyApiKeyFailure } from "./classifyApiKeyFailure";

export interface ManualPrompt {
  chatId: string;
  projectPath: string;
  appDescription?: string;
  text: string;
  images: string[];
  fileAttachments: FileAttachment[];
  userMessageId: string;
  /** the empty reply */
  replyId: string;
  /** the model gets no tools */
  disableTools?: boolean;
  turnToken: string;
}

/** Has the chat's model answer one prompt. The reply also shows what went wrong. */
export async function sendPrompt(prompt: ManualPrompt): Promise<void> {
  const { chatId, projectPath, replyId, disableTools, turnToken } = prompt;
  const preset = findMainModel(chatId);
  const provider = useGlobalStore.getState().providers.find(({ id }) => id === preset?.provider_id);
  const runTurn = createLoop({
    name: "PromptExecution",
    isSingleRequest: true,
    getModelPreset: () => preset,
    promptBuilder: () => buildMessages(prompt, preset),
    projectDir: projectPath,
    explainFailure: (text) => classifyApiKeyFailure(text, provider),
  });
  await runTurn({
    sessionId: chatId,
    messageId: replyId,
    additionalContext: { preparationToken: turnToken },
    disableTools,
  });
}

function findMainModel(chatId: string): ModelPreset | null {
  const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
  const chosen = chatStore.getState().getChatStateBySession(chatId)?.mainModelPreset ?? null;
  return resolveEffectiveMainPreset(chosen, providers, apiKeyValidationStatus).effectivePreset;
}

function buildMessages(prompt: ManualPrompt, preset: ModelPreset | null) {
  if (!preset) throw new Error("No Large Model Preset Selected For Main Prompt");
  const { chatId, projectPath, appDescription, text, images, fileAttachments, userMessageId } = prompt;
  const { getChatStateBySession, getBranchMessages } = chatStore.getState();
  const { branchSelections, selectedPaths } = getChatStateBySession(chatId) ?? {};
  return PromptBuilder.buildMessagesArray({
    currentPath: projectPath,
    appDescription,
    chatId,
    prompt: text,
    images,
    files: fileAttachments.map((file) => ({ ...file, media_type: file.fileType || "application/pdf" })),
    chatHistory: messagesBefore(getBranchMessages(chatId), userMessageId),
    branchSelections,
    selectedPaths,
    mediaCapabilities: toMediaCapabilities(preset.capabilities),
  });
}

function messagesBefore(messages: ChatMessage[], messageId: string): ChatMessage[] {
  const end = messages.findIndex(({ id }) => id === messageId);
  return end < 0 ? messages : messages.slice(0, end);
}
