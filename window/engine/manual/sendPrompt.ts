/*
 * Runs a manual turn as one or two single requests to a model, both writing to the same reply.
 * With automatic file selection, the helper model goes first and the chat's model follows only if
 * the reply has no stop reason by then. Both go through one function, which creates the loop,
 * supplies the preset and translates API key errors. The prompts are built in callbacks, so they
 * reflect the chat's state at the time when the loop asks for them.
 */
import type { AssistantMessageData, ModelPreset, ProviderMessage } from "../../../contract";
import { resolveEffectiveMainPreset } from "../../catalogue";
import { chatStore } from "../../chat";
import { getHelperModel, PromptBuilder } from "../../context";
import { useGlobalStore } from "../../core";
import { createLoop } from "../runner/createLoop";
import type { LoopConfig } from "../runner/types";
import { classifyApiKeyFailure } from "./classifyApiKeyFailure";
import { FileSelectionStreamProcessor } from "./fileSelection/fileSelectionStreamProcessor";
import { describePrompt, type ManualPrompt } from "./manualPrompt";

/** Lets the chat's model answer one prompt. If that fails, the reply shows the error. */
export async function sendPrompt(prompt: ManualPrompt): Promise<void> {
  const { chatId, replyId, useAutoFileSelect, disableTools } = prompt;
  if (useAutoFileSelect) {
    await selectFiles(prompt);
    const reply = chatStore.getState().getMessage(chatId, replyId)?.messageData as AssistantMessageData;
    // A stop reason at this point means that the selection failed or was stopped. The reply is
    // then already finished, so the chat's model must not be asked.
    if (reply.stopReason) return;
  }
  // Looked up after the selection, so a model that the user has chosen in the meantime is used.
  const preset = findMainModel(chatId);
  await request(prompt, preset, disableTools, {
    promptBuilder: async () => {
      // A missing preset raises its error where the loop calls the builder, not before the loop
      // exists.
      if (!preset) throw new Error("No Large Model Preset Selected For Main Prompt");
      return buildMainMessages(prompt, preset);
    },
  });
}

/** Lets the helper model select files. Their contents become part of the chat model's prompt. */
async function selectFiles(prompt: ManualPrompt): Promise<void> {
  const { updateChatState } = chatStore.getState();
  // This may be null. The builder below then throws, and the processor gets an empty model name.
  const preset = getHelperModel(prompt.chatId);
  updateChatState({ autoSelectRunning: true }, prompt.chatId);
  try {
    // The helper model gets no tools, since the user wouldn't see its tool calls.
    await request(prompt, preset, true, {
      promptBuilder: async () => {
        if (!preset) throw new Error("No Small Model Preset Selected");
        return PromptBuilder.buildFileSelectionMessages(describePrompt(prompt, preset));
      },
      // With this processor the answer is stored as thoughts and selected files. The request to
      // the chat's model passes none and leaves the choice to the loop.
      createProcessor: (context) =>
        new FileSelectionStreamProcessor(
          context,
          prompt.projectPath,
          preset?.displayName || preset?.model || "",
        ),
    });
  } finally {
    // Also runs when the request throws, or else the chat would go on showing a running selection.
    updateChatState({ autoSelectRunning: false }, prompt.chatId);
  }
}

async function request(
  { chatId, projectPath, replyId, turnToken }: ManualPrompt,
  preset: ModelPreset | null,
  disableTools: boolean | undefined,
  config: Pick<LoopConfig, "promptBuilder" | "createProcessor">,
): Promise<void> {
  // Without a preset no provider is found, and classifyApiKeyFailure then returns the error text
  // unchanged.
  const provider = useGlobalStore.getState().providers.find(({ id }) => id === preset?.provider_id);
  const runTurn = createLoop({
    ...config,
    name: "PromptExecution",
    isSingleRequest: true,
    // The preset is fixed for the whole request, so it matches the provider that is used for
    // explaining failures.
    getModelPreset: () => preset,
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
  // Null stands for a chat without a model of its own. The resolver then decides from the
  // providers and the state of their keys.
  const chosen = chatStore.getState().getChatStateBySession(chatId)?.mainModelPreset ?? null;
  return resolveEffectiveMainPreset(chosen, providers, apiKeyValidationStatus).effectivePreset;
}

/**
 * The selected paths are read from the chat's state here, when the prompt is built and the file
 * selection is over.
 */
function buildMainMessages(prompt: ManualPrompt, preset: ModelPreset): Promise<ProviderMessage[]> {
  const { chatId, images, fileAttachments } = prompt;
  return PromptBuilder.buildMessagesArray({
    ...describePrompt(prompt, preset),
    hasTools: !prompt.disableTools,
    images,
    // The model may have no tool for reading files, so the request holds their contents.
    files: fileAttachments.map(({ name, fileType, dataUrl, mediaRef, textContent, fileSize, extracted }) => ({
      name,
      media_type: fileType || "application/pdf",
      dataUrl,
      mediaRef,
      textContent,
      fileSize,
      extracted,
    })),
    selectedPaths: chatStore.getState().getChatStateBySession(chatId)?.selectedPaths,
  });
}
