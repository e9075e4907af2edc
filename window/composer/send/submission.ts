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

/** Everything that one send is about, as it was when the user sent. */
export interface Submission {
  chatId: string;
  projectPath: string | null;
  /** of the message, of its place in the chat's queue, and of the turn that it begins */
  messageId: string;
  projectDescription: string;
  input: PromptInput;
  codeReferences: CodeReference[];
  /** of two with one name the first counts */
  commands: SlashCommand[];
  models: ChatModels;
  selectedPaths: string[];
  /** The chat has a turn already, be it one that still waits to begin. */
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
    codeReferences: editor?.getCodeReferences() ?? [],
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
