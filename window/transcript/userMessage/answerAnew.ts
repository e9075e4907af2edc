import type { ChatMessage, FileAttachment, UserMessageData } from "../../../contract";
import { findPresetModel, isInstalledLocalModel } from "../../catalogue";
import { chatStore, getSentText, promptInputStore, streamRegistry } from "../../chat";
import { getActiveMainPreset, getProjectStoreState, useGlobalStore } from "../../core";
import { orchestrationService, readPrompt } from "../../engine";
import { pathSep, rebasePathSeparators } from "../../files";
import { i18n } from "../../i18n";
import { parseSelectedFilesContext } from "../mentions/fileMentionContext";

/** Starts a new reply to a message that was sent before. */

export interface EditedMessage {
  text: string;
  /** text for the model that isn't shown in the message */
  context: string;
  images: string[];
  fileAttachments: FileAttachment[];
}

/** What the model is told of the files that the replaced reply changed. */
export interface Replacing {
  filesLeft?: string[];
  keptVersions?: string[];
}

/** Asks what to do with the files that the replaced reply changed. Returns nothing if the user cancels. */
export type MayReplace = () => Promise<Replacing | undefined>;

function hasModel(chatId: string): boolean {
  const preset = chatStore.getState().getChatStateBySession(chatId)?.mainModelPreset ?? getActiveMainPreset();
  if (!preset) return false;
  const provider = useGlobalStore.getState().providers.find(({ id }) => id === preset.provider_id);
  return Boolean(provider && (findPresetModel(provider, preset) || isInstalledLocalModel(preset)));
}

const isGenerating = (chatId: string): boolean =>
  chatStore.getState().getChatStateBySession(chatId)?.isGenerating ?? false;

/**
 * The options with which a new reply starts, or nothing without a project or model. Files whose contents were
 * sent with the message are sent again.
 */
function turnFor(chatId: string, sentText: string) {
  const { currentPath } = chatStore.getState();
  if (!currentPath || !hasModel(chatId)) return undefined;
  return {
    sessionId: chatId,
    currentPath,
    appDescription: getProjectStoreState()?.projectDescription ?? "",
    workflowMode: promptInputStore.getState().turnModesOf(chatId).workflowMode,
    selectedPathsOverride: parseSelectedFilesContext(sentText).map((path) =>
      rebasePathSeparators(`${currentPath}/${path}`, currentPath, pathSep),
    ),
  };
}

/** The whole text to which a reply was written, including the parts that the message doesn't show. */
function storedTextOf({ variants }: UserMessageData, replyId: string): string {
  const variant = variants[replyId] ?? variants.original ?? Object.values(variants)[0];
  return variant?.text ?? "";
}

/**
 * Saves the edited message and has it answered. Earlier replies keep the text to which they were written.
 * Returns false if no reply can be started now.
 */
export async function saveEditedMessage(
  chatId: string,
  messageId: string,
  { text, context, images, fileAttachments }: EditedMessage,
  mayReplace: MayReplace,
): Promise<boolean> {
  const turn = turnFor(chatId, context);
  const isEmpty = !text.trim() && images.length === 0 && fileAttachments.length === 0;
  if (isGenerating(chatId)) throw new Error(i18n.t("chat:message.editWhileAnswering"));
  if (!turn || isEmpty) return false;
  const replacing = await mayReplace();
  if (!replacing) return false;
  const prompt = await readPrompt(chatId, text, { project: turn.currentPath, context });
  const { userText } = prompt;
  const { getMessage, updateUserMessage, addUserMessageVariant } = chatStore.getState();
  const message = getMessage(chatId, messageId) as (ChatMessage & { messageData: UserMessageData }) | null;
  const earlier = (message?.children_id ?? []).flatMap((replyId) => {
    const stored = message ? storedTextOf(message.messageData, replyId) : "";
    return stored === userText ? [] : [{ replyId, stored }];
  });
  await updateUserMessage(chatId, messageId, { text: userText, images, fileAttachments });
  for (const { replyId, stored } of earlier) await addUserMessageVariant(chatId, messageId, replyId, stored);
  void orchestrationService
    .handleUserMessage({
      ...turn,
      ...replacing,
      ...prompt,
      images,
      fileAttachments,
      parentUserMessageId: messageId,
      userTextIsAuthoritative: true,
    })
    .catch(() => {});
  return true;
}

const CHECK_MS = 50;
const LONGEST_WAIT_MS = 3000;

/** Has the message answered again. A running reply is stopped first. */
export async function resendUserMessage(
  chatId: string,
  messageId: string,
  { text, images, fileAttachments }: Omit<EditedMessage, "context">,
  mayReplace: MayReplace,
  isGone: () => boolean,
): Promise<void> {
  const { getMessage, getBranchSelections } = chatStore.getState();
  const message = getMessage(chatId, messageId);
  const shownReply = getBranchSelections(chatId)?.[messageId];
  const turn = turnFor(chatId, message ? getSentText(message, shownReply) : "");
  if (!turn || (!text.trim() && images.length === 0 && fileAttachments.length === 0)) return;
  if (isGenerating(chatId)) {
    streamRegistry.cancelAll({ sessionId: chatId });
    for (let waited = 0; isGenerating(chatId) && waited < LONGEST_WAIT_MS; waited += CHECK_MS)
      await new Promise((resolve) => setTimeout(resolve, CHECK_MS));
    if (isGone()) return;
  }
  const replacing = await mayReplace();
  if (!replacing) return;
  await orchestrationService
    .handleUserMessage({
      ...turn,
      ...replacing,
      userText: text,
      images,
      fileAttachments,
      parentUserMessageId: messageId,
    })
    .catch(() => {});
}
