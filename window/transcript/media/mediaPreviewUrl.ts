import { lookupMediaObjectUrl } from "../../chat";
import { mediaRefPath } from "../../context";

interface PreviewedMedia {
  previewUrl?: string | null;
  mediaRef?: string | null;
  dataUrl?: string | null;
}

/** Whether a text can be the name of a file in a chat's media folder. A path can't. */
export const isSafeMediaRef = (text: unknown): text is string =>
  typeof text === "string" && text !== "" && text === text.trim() && !/[\\/]|\.\./.test(text);

/** The address at which an attached picture or video can be shown. */
export function getMediaPreviewUrl(
  { previewUrl, mediaRef, dataUrl }: PreviewedMedia,
  projectPath: string | null | undefined,
  chatId: string | null | undefined,
): string | null {
  if (previewUrl?.trim()) return previewUrl.trim();
  if (isSafeMediaRef(mediaRef)) {
    const held = lookupMediaObjectUrl(mediaRef);
    if (held) return held;
    const [project, chat] = [projectPath?.trim(), chatId?.trim()];
    if (project && chat) {
      const path = mediaRefPath({ projectPath: project, chatId: chat, mediaRef });
      return `vantre-media://${encodeURI(path.startsWith("/") ? path : `/${path}`)}`;
    }
  }
  return dataUrl?.trim() || null;
}
