import type { SlashCommand } from "../../../contract";
import { chatStore, messageIdOf, type PromptInput, promptInputStore } from "../../chat";
import { sentMessages } from "../../context";
import { getProjectStoreState } from "../../core";
import { commandsByRank } from "../../extensions";
import type { CodeReference } from "../../files";
import { getComposerState } from "../chatInput/composerStore";
import { selectedFilesOf } from "../chatInput/selectedFiles";
import type { ChatInputEditorHandle } from "../editor/plugins/EditorHandlePlugin";
import { type ChatModels, readChatModels } from "../models/chatModels";
import { needs } from "../needs";

/** Everything that belongs to a message, as it was when the user sent it. */
export interface Submission {
  chatId: string;
  projectPath: string | null;
  /** the id of the message, of its place in the queue and of its turn */
  messageId: string;
  projectDescription: string;
  input: PromptInput;
  codeReferences: CodeReference[];
  /** if two commands have the same name, the first one is used */
  commands: SlashCommand[];
  models: ChatModels;
  selectedPaths: string[];
  /** The chat has a turn already, which is running or waiting. */
  isBusy: boolean;
}

export function readSubmission(chatId: string, editor: ChatInputEditorHandle | null): Submission {
  const project = getProjectStoreState();
  const projectPath = chatStore.getState().getSessionProject(chatId);
  return {
    chatId,
    projectPath,
    messageId: messageIdOf(chatId),
    projectDescription: project?.projectDescription ?? "",
    input: promptInputStore.getState().getInput(chatId),
    codeReferences: (editor?.getCodeReferences() ?? []).map((lines) => ({
      ...lines,
      unsavedText: needs.unsavedTextOf(lines),
    })),
    commands: commandsByRank(getComposerState(chatId).pickedCommand),
    models: readChatModels(chatId),
    selectedPaths: selectedFilesOf(chatId),
    isBusy:
      chatStore.getState().getChatStateBySession(chatId)?.isGenerating === true ||
      [...sentMessages.values()].some((waiting) => waiting.chatId === chatId),
  };
}

export const hasContent = ({ text, images, attachments }: PromptInput): boolean =>
  text.trim() !== "" || images.length > 0 || attachments.length > 0;
