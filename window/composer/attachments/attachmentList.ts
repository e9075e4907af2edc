import type { FileAttachment } from "../../../contract";
import { chatStore, isUserMessage, promptInputStore, releaseMediaObjectUrl } from "../../chat";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { addComposerError } from "../chatInput/composerStore";
import { readChatModels } from "../models/chatModels";
import { findMediaProblem, findTooManyImages, isImage } from "./findMediaProblem";
import type { AttachedFile, IngestionContext } from "./ingestionContext";

/** Returns null if the chat has no project. */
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

/**
 * Whether two attachments are the same file. Without paths the contents are compared, since files in
 * different folders can have the same name and size.
 */
async function isSameFile(chatId: string, one: FileAttachment, other: FileAttachment): Promise<boolean> {
  if (one.path && other.path) return one.path === other.path;
  if (one.name !== other.name || one.fileSize !== other.fileSize || one.fileType !== other.fileType)
    return false;
  const context = ingestionContextFor(chatId);
  const [ref, otherRef] = [one, other].map(({ extracted, mediaRef }) => extracted?.rawMediaRef ?? mediaRef);
  if (!context?.media || !ref || !otherRef) return false;
  return context.media.isSame(context.currentPath, chatId, ref, otherRef).catch(() => false);
}

/**
 * Adds a stored file to the message, unless the model can't take it. If the file was attached before, it
 * replaces the earlier copy. Returns whether it was added.
 */
export async function keepAttachment(
  chatId: string,
  { further = [], ...attachment }: AttachedFile,
): Promise<boolean> {
  const { getInput, persistAttachments } = promptInputStore.getState();
  const added = [attachment, ...further.map((piece) => ({ ...attachment, ...piece }))];
  const replaced = new Set<FileAttachment>();
  for (const other of getInput(chatId).attachments)
    for (const one of added) if (await isSameFile(chatId, one, other)) replaced.add(other);
  const { attachments: present, images } = getInput(chatId);
  const attachments = [...present.filter((other) => !replaced.has(other)), ...added];
  const problem =
    findMediaProblem({ attachments: added, images: [] }, readChatModels(chatId)) ??
    (added.some(isImage) ? findTooManyImages({ attachments, images }) : undefined);
  if (problem) {
    addComposerError(chatId, problem);
    for (const one of added) deleteStoredFiles(chatId, one);
    return false;
  }
  persistAttachments(chatId, attachments);
  for (const other of replaced) deleteStoredFiles(chatId, other);
  return true;
}

/** Removes the attachment from the message, and deletes its stored copies. */
export function removeComposerAttachment(chatId: string, removed: FileAttachment): void {
  const { getInput, persistAttachments } = promptInputStore.getState();
  persistAttachments(
    chatId,
    getInput(chatId).attachments.filter((attachment) => attachment !== removed),
  );
  deleteStoredFiles(chatId, removed);
}

/** Whether the file was already sent in this chat, perhaps from the same draft in another window. */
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
