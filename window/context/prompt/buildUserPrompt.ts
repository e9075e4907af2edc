/*
 * Turns the input of a manual turn into one list of content blocks. Attachments are converted
 * first, because their images take places in the message's picture limit, and the rest of that
 * limit is handed to the reader of the selected files. Selected files that can't be read lead to a
 * notice, and the message is still built without them.
 */
import type { ContentBlock } from "../../../contract";
import { MAX_IMAGES_PER_MESSAGE } from "../../catalogue";
import { canAttachMediaKind } from "../../core";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import { mediaBlockStubText } from "../tools/mediaStubs";
import { attachmentToContentBlocks } from "./attachments/attachmentBlocks";
import { awaitAttachments } from "./attachments/awaitAttachments";
import { imageDataUrlToBlock } from "./attachments/imageBlocks";
import { readSelectedFiles } from "./attachments/selectedFiles";
import type { ManualTurn } from "./types";

/** A notice names at most this many files that couldn't be read. */
const MOST_NAMED = 5;

/** Builds the user's message of a manual turn, from the selected files, the user's text and the attachments. */
export async function buildUserPrompt(turn: ManualTurn): Promise<ContentBlock[]> {
  const {
    currentPath,
    chatId,
    prompt,
    images = [],
    files = [],
    selectedPaths = [],
    mediaCapabilities,
    hasTools,
  } = turn;
  // A file with none of these four fields has no content to send. An empty textContent counts as
  // missing.
  const usable = files.filter(
    ({ textContent, dataUrl, mediaRef, extracted }) => textContent || dataUrl || mediaRef || extracted,
  );
  const attached = await awaitAttachments(
    usable.map((file) =>
      attachmentToContentBlocks(file, currentPath, chatId, { mediaCapabilities, hasTools }),
    ),
    "file",
  );
  // With two entries in images and one image block among the attachments, the count is 3, so the
  // selected files may add the limit less 3. A model that can't take images gets 0.
  const pictureCount = images.length + attached.flat().filter(({ type }) => type === "image").length;
  const mostPictures = canAttachMediaKind("image", { capabilities: mediaCapabilities ?? undefined })
    ? MAX_IMAGES_PER_MESSAGE - pictureCount
    : 0;
  const selected = await readSelectedFiles(selectedPaths, currentPath, chatId, mostPictures);
  if (selected.unread.length > 0) {
    // With seven unread files, the notice names five and ends in an ellipsis.
    const more = selected.unread.length > MOST_NAMED ? ", …" : "";
    const filename = selected.unread.slice(0, MOST_NAMED).join(", ") + more;
    useNotificationQueueStore
      .getState()
      .showTransientError(i18n.t("chat:input.upload.readFailed", { filename }));
  }
  // Either part drops out when it is empty. The trim removes the blank lines that would trail the
  // file contents if there is no prompt.
  const text = [
    selected.text && `<FILE_CONTENTS>\n${selected.text}\n</FILE_CONTENTS>\n\n`,
    prompt && `<USER_PROMPT>\n${prompt}\n</USER_PROMPT>`,
  ]
    .join("")
    .trim();
  return [
    ...(text ? [{ type: "text" as const, text }] : []),
    ...selected.pictures,
    ...images.filter(Boolean).map(imageDataUrlToBlock).flatMap(withStub),
    ...attached.flat().flatMap(withStub),
  ];
}

/** Adds a line before an image with the name that later turns use for it. */
function withStub(block: ContentBlock): ContentBlock[] {
  // Blocks for which there is no stub text pass through unchanged.
  const text = mediaBlockStubText(block);
  return text ? [{ type: "text", text }, block] : [block];
}
