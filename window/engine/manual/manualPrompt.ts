import type { ChatMessage, FileAttachment, ModelPreset } from "../../../contract";
import { toMediaCapabilities } from "../../catalogue";
import { chatStore } from "../../chat";

export interface ManualPrompt {
  chatId: string;
  projectPath: string;
  appDescription?: string;
  systemPrompt?: string;
  text: string;
  images: string[];
  fileAttachments: FileAttachment[];
  userMessageId: string;
  /** the id of the empty reply */
  replyId: string;
  /** whether the helper model first selects files of the project */
  useAutoFileSelect?: boolean;
  /** whether the model gets no tools */
  disableTools?: boolean;
  turnToken: string;
}

/** The values from which the helper model's and the chat model's prompts are built. */
export function describePrompt(prompt: ManualPrompt, preset: ModelPreset) {
  const { chatId, projectPath, appDescription, systemPrompt, text, userMessageId } = prompt;
  const { getChatStateBySession, getBranchMessages } = chatStore.getState();
  return {
    currentPath: projectPath,
    appDescription,
    systemPrompt,
    chatId,
    prompt: text,
    chatHistory: messagesBefore(getBranchMessages(chatId), userMessageId),
    branchSelections: getChatStateBySession(chatId)?.branchSelections,
    mediaCapabilities: toMediaCapabilities(preset.capabilities),
  };
}

function messagesBefore(messages: ChatMessage[], messageId: string): ChatMessage[] {
  const end = messages.findIndex(({ id }) => id === messageId);
  return end < 0 ? messages : messages.slice(0, end);
}
