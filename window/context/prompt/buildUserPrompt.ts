import type { ContentBlock } from "../../../contract";
import { mediaBlockStubText } from "../tools/mediaStubs";
import { attachmentToContentBlocks } from "./attachments/attachmentBlocks";
import { awaitAttachments } from "./attachments/awaitAttachments";
import { imageDataUrlToBlock } from "./attachments/imageBlocks";
import { getCheckedFilesContents } from "./attachments/selectedFiles";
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
  } = turn;
  const contents = await getCheckedFilesContents(selectedPaths, currentPath);
  const text = [
    contents && `<FILE_CONTENTS>\n${contents}\n</FILE_CONTENTS>\n\n`,
    prompt && `<USER_PROMPT>\n${prompt}\n</USER_PROMPT>`,
  ]
    .join("")
    .trim();
  const usable = files.filter(
    ({ textContent, dataUrl, mediaRef, extracted }) => textContent || dataUrl || mediaRef || extracted,
  );
  const attached = await awaitAttachments(
    usable.map((file) => attachmentToContentBlocks(file, currentPath, chatId, { mediaCapabilities })),
    "file",
  );
  return [
    ...(text ? [{ type: "text" as const, text }] : []),
    ...images.filter(Boolean).map(imageDataUrlToBlock).flatMap(withStub),
    ...attached.flat().flatMap(withStub),
  ];
}

/** Adds a line before an image with the name that later turns use for it. */
function withStub(block: ContentBlock): ContentBlock[] {
  const text = mediaBlockStubText(block);
  return text ? [{ type: "text", text }, block] : [block];
}
