import type { PictureProblem, SavedMedia } from "../../../contract";
import { isUsualMedia } from "../../catalogue";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import type { AttachedFile, FileSource, IngestionContext } from "./ingestionContext";

/** A larger file is streamed, so that it doesn't have to fit into the window's memory. */
const STREAMED_FROM_BYTES = 1_048_576;

const PROBLEMS = {
  "too large": "chat:input.upload.pictureTooLarge",
  unreadable: "chat:input.upload.pictureUnreadable",
} as const;

/** Stores a copy of the file with the chat. Returns null if that fails, mostly after showing an error. */
export async function saveMedia(
  context: IngestionContext,
  { name, type, path, bytes }: FileSource,
): Promise<AttachedFile | null> {
  const { media, currentPath, activeChatId, setUploadError } = context;
  if (!media) return null;
  try {
    let saved: SavedMedia | PictureProblem | null = null;
    if (path) saved = await media.save(currentPath, activeChatId, path, name, type);
    else if (bytes) {
      const content = bytes.size < STREAMED_FROM_BYTES ? new Uint8Array(await bytes.arrayBuffer()) : bytes;
      saved = await media.saveBuffer(currentPath, activeChatId, content, name, type);
    }
    if (!saved) return null;
    if (typeof saved === "string") {
      const isOfOtherKind = saved === "unreadable" && !isUsualMedia(type);
      const problem = isOfOtherKind ? "chat:input.upload.pictureKindUnreadable" : PROBLEMS[saved];
      setUploadError(i18n.t(problem, { filename: name }));
      return null;
    }
    return { ...saved, path: path ?? "" };
  } catch (error) {
    logger.error(LogCategory.RENDERER, `Media save failed: ${name} — ${getErrorMessage(error)}`);
    setUploadError(i18n.t("chat:input.upload.saveFailed", { filename: name }));
    return null;
  }
}
