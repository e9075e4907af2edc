import type { ContentBlock } from "../../../contract";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import { mediaBlockStubText } from "../tools/mediaStubs";
import { attachmentToContentBlocks } from "./attachments/attachmentBlocks";
import { awaitAttachments } from "./attachments/awaitAttachments";
import { imageDataUrlToBlock } from "./attachments/imageBlocks";
import { readSelectedFiles } from "./attachments/selectedFiles";
import type { ManualTurn } from "./types";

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
  const selected = await readSelectedFiles(selectedPaths, currentPath, chatId);
  if (selected.unread.length > 0) {
    const filename = selected.unread.join(", ");
    useNotificationQueueStore
      .getState()
      .showTransientError(i18n.t("chat:input.upload.readFailed", { filename }));
  }
  const text = [
    selected.text && `<FILE_CONTENTS>\n${selected.text}\n</FILE_CONTENTS>\n\n`,
    prompt && `<USER_PROMPT>\n${prompt}\n</USER_PROMPT>`,
  ]
    .join("")
    .trim();
  const usable = files.filter(
    ({ textContent, dataUrl, mediaRef, extracted }) => textContent || dataUrl || mediaRef || extracted,
  );
  const attached = await awaitAttachments(
    usable.map((file) =>
      attachmentToContentBlocks(file, currentPath, chatId, { mediaCapabilities, hasTools }),
    ),
    "file",
  );
  return [
    ...(text ? [{ type: "text" as const, text }] : []),
    ...selected.pictures,
    ...images.filter(Boolean).map(imageDataUrlToBlock).flatMap(withStub),
    ...attached.flat().flatMap(withStub),
  ];
}

/** Adds a line before an image with the name that later turns use for it. */
function withStub(block: ContentBlock): ContentBlock[] {
  const text = mediaBlockStubText(block);
  return text ? [{ type: "text", text }, block] : [block];
}
