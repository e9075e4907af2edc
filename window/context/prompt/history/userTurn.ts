/*
 * Turns one stored user message into the content blocks of a request: the text first, then the
 * images, then the blocks of each usable file. Text and attachments are both looked up with the
 * reader's branch selections, so they follow the same choice of variant.
 */
import type { ContentBlock } from "../../../../contract";
import type { MediaCapabilities } from "../../../catalogue";
import { resolveUserMessageVariant, type UserMessage } from "../../../chat";
import { attachmentToContentBlocks } from "../attachments/attachmentBlocks";
import { awaitAttachments } from "../attachments/awaitAttachments";
import { imageDataUrlToBlock } from "../attachments/imageBlocks";
import { getChatTextContent } from "../text/messageText";
import type { BranchSelections } from "../types";

export interface HistoryReader {
  branchSelections: BranchSelections;
  projectPath?: string | null;
  chatId?: string | null;
  mediaCapabilities?: MediaCapabilities | null;
  hasTools?: boolean;
}

/** The content of a user's message: text, images and files. */
export async function userMessageBlocks(
  message: UserMessage,
  reader: HistoryReader,
): Promise<ContentBlock[]> {
  const { branchSelections, projectPath, chatId, mediaCapabilities, hasTools } = reader;
  const text = getChatTextContent(message, branchSelections);
  const { images = [], fileAttachments = [] } = resolveUserMessageVariant(
    message.messageData,
    branchSelections[message.id],
  );
  // A file that has nothing but a mediaRef is kept only when projectPath and chatId are both set;
  // otherwise it is dropped without a note.
  const usable = fileAttachments.filter(
    ({ textContent, dataUrl, extracted, mediaRef }) =>
      textContent || dataUrl || extracted || (mediaRef && projectPath && chatId),
  );
  // A file that fails is left out, whereas a timeout rejects the whole message.
  const files = await awaitAttachments(
    // The file's original path is left out, since the file may have been moved.
    usable.map(({ path: _, extractionSkipped: __, ...file }) =>
      attachmentToContentBlocks(file, projectPath, chatId, { mediaCapabilities, hasTools }),
    ),
    "history file",
  );
  return [
    ...(text ? [{ type: "text" as const, text }] : []),
    ...images.map(imageDataUrlToBlock),
    ...files.flat(),
  ];
}
