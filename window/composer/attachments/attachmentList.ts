import type { FileAttachment } from "../../../contract";
import { chatStore, isUserMessage, promptInputStore } from "../../chat";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { releaseMediaObjectUrl } from "../../edits";
import { addComposerError } from "../chatInput/composerStore";
import { readChatModels } from "../models/chatModels";
import { findMediaProblem } from "./findMediaProblem";
import type { AttachedFile, IngestionContext } from "./ingestionContext";

/** The attachments of the message that is being written in a chat. */

/** Null without a project. */
export function ingestionContextFor(chatId: string): IngestionContext | null {
  const currentPath = chatStore.getState().getSessionProject(chatId);
  if (!currentPath) return null;
  return {
    currentPath,
    activeChatId: chatId,
    setUploadError: (text) => addComposerError(chatId, text),
    media: window.hostAPI?.media,
  };
}

const isSameFile = (one: FileAttachment, other: FileAttachment): boolean =>
  one.path && other.path
    ? one.path === other.path
    : one.name === other.name && one.fileSize === other.fileSize && one.fileType === other.fileType;

/**
 * Makes a stored file part of the message, unless the model can't take it. One that is attached again takes the place
 * of the first, since it may have changed. Answers whether it's there.
 */
export function keepAttachment(chatId: string, { further = [], ...attachment }: AttachedFile): boolean {
  const { getInput, persistAttachments } = promptInputStore.getState();
  const { attachments } = getInput(chatId);
  const added = [attachment, ...further.map((piece) => ({ ...attachment, ...piece }))];
  const problem = findMediaProblem({ attachments: added, images: [] }, readChatModels(chatId));
  if (problem) addComposerError(chatId, problem);
  if (problem) {
    for (const one of added) deleteStoredFiles(chatId, one);
    return false;
  }
  const isReplaced = (other: FileAttachment) => added.some((one) => isSameFile(one, other));
  for (const one of attachments.filter(isReplaced)) deleteStoredFiles(chatId, one);
  persistAttachments(chatId, [...attachments.filter((one) => !isReplaced(one)), ...added]);
  return true;
}

/** Takes it out of the message, and its copies from the disk. */
export function removeComposerAttachment(chatId: string, removed: FileAttachment): void {
  const { getInput, persistAttachments } = promptInputStore.getState();
  persistAttachments(
    chatId,
    getInput(chatId).attachments.filter((attachment) => attachment !== removed),
  );
  deleteStoredFiles(chatId, removed);
}

/** Another window can have sent the same draft. */
const isInChat = (chatId: string, { mediaRef }: FileAttachment): boolean =>
  (chatStore.getState()._messagesBySession.get(chatId) ?? []).some(
    (message) =>
      isUserMessage(message) &&
      [message.messageData, ...Object.values(message.messageData.variants)].some(({ fileAttachments = [] }) =>
        fileAttachments.some((sent) => sent.mediaRef === mediaRef),
      ),
  );

function deleteStoredFiles(chatId: string, attachment: FileAttachment): void {
  const { mediaRef, extracted } = attachment;
  if (isInChat(chatId, attachment)) return;
  if (mediaRef) releaseMediaObjectUrl(mediaRef);
  const context = ingestionContextFor(chatId);
  const refs = [
    mediaRef,
    extracted?.textRef,
    extracted?.rawMediaRef,
    ...(extracted?.imageRefs ?? []).map((image) => image.mediaRef),
  ];
  for (const ref of new Set(refs))
    if (ref)
      context?.media?.delete(context.currentPath, chatId, ref).catch((error) => {
        logger.error(LogCategory.RENDERER, `Media delete failed: ${ref} — ${getErrorMessage(error)}`);
      });
}
