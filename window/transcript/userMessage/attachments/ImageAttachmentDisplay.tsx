/*
 * Sorts what was sent with a message into four groups, drawn in this order: images given as bare
 * addresses, image files, document cards and videos. Removed attachments are dropped first, then
 * the remaining files are grouped by kind. The parent keeps the removals: it gets the src of an
 * image or the attachmentKey of a file through separate callbacks, and passes them back as lists
 * that filter the next render.
 */
import type { FileAttachment, UserMessageData } from "../../../../contract";
import { useChatStore } from "../../../chat";
import { FileTypeIcon } from "../../../kit";
import { getMediaPreviewUrl } from "../../media/mediaPreviewUrl";
import { AttachedImages } from "./AttachedImages";
import { AttachmentFrame } from "./AttachmentFrame";
import { AttachmentVideoPlayer } from "./AttachmentVideoPlayer";
import {
  attachmentKey,
  type DocumentCardKind,
  documentCardKind,
  isImageFile,
  isPdfFile,
  isVideoFile,
} from "./attachmentKinds";
import styles from "./ImageAttachmentDisplay.module.css";
import { OpensAttachment } from "./OpensAttachment";

interface ImageAttachmentDisplayProps {
  chatId: string;
  messageId: string;
  /** the attachments of the shown version of the message */
  attached: Pick<UserMessageData, "images" | "fileAttachments">;
  isEditing: boolean;
  /**
   * Compared with the image's src, which is also its key, so one removal hides an image that was
   * sent twice.
   */
  removedImageSrcs: readonly string[];
  removedFileMediaRefs: readonly string[];
  onRemoveImage(src: string): void;
  onRemoveFile(key: string): void;
}

/**
 * Names given to FileTypeIcon instead of the real one, so the icon follows the detected kind even
 * if the attachment's own name has another extension or none.
 */
const ICON_NAMES: Record<DocumentCardKind, string> = {
  word: "a.docx",
  excel: "a.xlsx",
  powerpoint: "a.pptx",
  generic: "a",
};

/** The images, documents and videos that were sent with a message. */
export function ImageAttachmentDisplay(props: ImageAttachmentDisplayProps) {
  const { chatId, messageId, attached, isEditing } = props;
  const projectPath = useChatStore(({ currentPath }) => currentPath);
  const images = (attached.images ?? []).filter((src) => !props.removedImageSrcs.includes(src));
  const files = (attached.fileAttachments ?? []).filter(
    (file) => !props.removedFileMediaRefs.includes(attachmentKey(file)),
  );
  const withUrl = (file: FileAttachment) => {
    const url = getMediaPreviewUrl(file, projectPath ?? "", chatId);
    // The empty array makes flatMap drop a file without a preview address. An empty name becomes
    // undefined so that later defaults apply: AttachedImages labels the picture itself, and a
    // video is called "attachment.mp4".
    return url ? { key: attachmentKey(file), url, name: file.name || undefined } : [];
  };
  const pictures = files.filter(isImageFile).flatMap(withUrl);
  const videos = files.filter(isVideoFile).flatMap(withUrl);
  const cards = files.flatMap((file) => {
    const kind = documentCardKind(file);
    const isPdf = isPdfFile(file);
    const name = file.name || (isPdf ? "attachment.pdf" : "document");
    // PDFs need their own test because documentCardKind returns undefined for them. Any other file
    // gets here only with a kind, so the "generic" fallback merely satisfies the type of the
    // lookup.
    return isPdf || kind
      ? { file, key: attachmentKey(file), name, icon: isPdf ? "a.pdf" : ICON_NAMES[kind ?? "generic"] }
      : [];
  });
  if (images.length + pictures.length + videos.length + cards.length === 0) return null;

  // Undefined outside editing, which makes AttachmentFrame leave out its remove button.
  const removal = (key: string) => (isEditing ? () => props.onRemoveFile(key) : undefined);
  return (
    <div
      className={styles.attachments}
      data-component="ImageAttachmentDisplay"
      data-session-id={chatId}
      data-message-id={messageId}
    >
      {images.length > 0 && (
        <AttachedImages
          chatId={chatId}
          testId="history-image-preview-legacy"
          images={images.map((url) => ({ key: url, url }))}
          onRemove={isEditing ? props.onRemoveImage : undefined}
        />
      )}
      {pictures.length > 0 && (
        <AttachedImages
          chatId={chatId}
          testId="history-image-preview-file"
          images={pictures}
          onRemove={isEditing ? props.onRemoveFile : undefined}
        />
      )}
      {cards.length > 0 && (
        <div className={styles.row}>
          {cards.map(({ file, key, name, icon }) => (
            <AttachmentFrame key={key} title={name} onRemove={removal(key)}>
              <OpensAttachment file={file} chatId={chatId} isEditing={isEditing}>
                <span className={styles.card}>
                  <FileTypeIcon name={icon} size={26} />
                  <span className={styles.name}>{name}</span>
                </span>
              </OpensAttachment>
            </AttachmentFrame>
          ))}
        </div>
      )}
      {videos.map(({ key, url, name = "attachment.mp4" }) => (
        <AttachmentFrame key={key} title={name} onRemove={removal(key)}>
          <AttachmentVideoPlayer src={url} name={name} />
          <span className={styles.label}>{name}</span>
        </AttachmentFrame>
      ))}
    </div>
  );
}
