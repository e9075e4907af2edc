/*
 * Shows the images that go with the message, and those still uploading, as a row of previews.
 * `useShownImages` brings two sources into one shape: inline images, which are plain URLs in the
 * prompt field `images`, and attachments with an image type. The strip can then draw, open and
 * remove them without knowing their source. A click on a preview hands the list of displayable
 * images to the chat store, which holds the carousel's state.
 */
import type { FileAttachment } from "../../../contract";
import { contentAddress } from "../../bridge";
import { chatStore, usePromptInputStore } from "../../chat";
import { useCurrentProjectPath } from "../../core";
import { useTranslation } from "../../i18n";
import { Spinner, Tooltip } from "../../kit";
import { getMediaPreviewUrl } from "../../transcript";
import { removeComposerAttachment } from "../attachments/attachmentList";
import { useComposer } from "../chatInput/composerContext";
import { type PendingUpload, useComposerState } from "../chatInput/composerStore";
import { usePromptField } from "../chatInput/promptFields";
import { RemoveButton } from "./RemoveButton";
import styles from "./strips.module.css";

/**
 * `FileStrip` negates this same test, so that an attachment appears in exactly one of the two
 * strips.
 */
export const isImageAttachment = ({ fileType }: FileAttachment): boolean => fileType.startsWith("image/");

/**
 * One image of the strip, whichever source it has; `remove` already knows where to take it from.
 */
interface ShownImage {
  key: string;
  caption: string;
  /** null if there's nothing to show */
  url: string | null;
  remove(): void;
}

/**
 * Inline images come first, then attachments, each in their stored order. This is also the order
 * in the carousel.
 */
function useShownImages(): ShownImage[] {
  const { t } = useTranslation();
  const { chatId, editor } = useComposer();
  const projectPath = useCurrentProjectPath();
  const images = usePromptField(chatId, "images");
  const attachments = usePromptField(chatId, "attachments");
  const { setInput } = usePromptInputStore.getState();
  return [
    ...images.map((url, index) => ({
      key: `inline-${index}`,
      caption:
        images.length === 1
          ? t("chat:modelSelector.capability.image")
          : t("chat:input.preview.imageNumbered", { idx: index + 1 }),
      url,
      // Inline images have no identity but their position, so they are removed by index: without
      // index 1, three images keep the first and the last, which then gets the key `inline-1`.
      remove: () => setInput(chatId, { images: images.filter((_, other) => other !== index) }),
    })),
    ...attachments.filter(isImageAttachment).map((attachment) => {
      // May be empty; then the address isn't converted, and the preview is drawn as a blank box
      // that can still be removed.
      const url = getMediaPreviewUrl(attachment, projectPath, chatId);
      return {
        key: attachment.mediaRef ?? attachment.name,
        caption: attachment.name,
        url: url && contentAddress(url),
        remove: () => {
          removeComposerAttachment(chatId, attachment);
          editor.current?.focus();
        },
      };
    }),
  ];
}

export function ImageStrip() {
  const { chatId } = useComposer();
  const images = useShownImages();
  const uploads = useComposerState(chatId, "uploads").filter(({ isImage }) => isImage);
  if (images.length + uploads.length === 0) return null;
  // Images without a URL stay in the strip but can't be opened, so the carousel gets its own list.
  const shown = images.filter(({ url }) => url);
  // The index counts displayable images only: if the second of three has no URL, the third opens
  // at index 1. `indexOf` compares by identity, so `image` must be an object from this render's
  // list.
  const open = (image: ShownImage) =>
    chatStore.getState().setImageCarouselState({
      images: shown.flatMap(({ url }) => url ?? []),
      index: shown.indexOf(image),
      chatId,
    });
  return (
    <div className={styles.strip}>
      {images.map((image) => (
        <ImagePreview key={image.key} image={image} onOpen={() => open(image)} />
      ))}
      {uploads.map((upload) => (
        <ImageUpload key={upload.id} {...upload} />
      ))}
    </div>
  );
}

interface ImagePreviewProps {
  image: ShownImage;
  onOpen(): void;
}

/**
 * Only an image with a URL gets a button, so `onOpen` is never called for one that `shown` lacks.
 */
function ImagePreview({ image: { url, caption, remove }, onOpen }: ImagePreviewProps) {
  const { t } = useTranslation();
  return (
    <figure className={styles.image}>
      {url ? (
        <button
          type="button"
          className={styles.preview}
          aria-label={t("chat:input.preview.expand")}
          data-testid="input-image-preview"
          onClick={onOpen}
        >
          <img src={url} alt="" />
        </button>
      ) : (
        <span className={styles.preview} />
      )}
      <RemoveButton name={caption} onClick={remove} />
      <figcaption className={styles.caption}>{caption}</figcaption>
    </figure>
  );
}

/**
 * A local preview, if there is one, lies beneath the spinner until the upload ends.
 */
function ImageUpload({ name, previewUrl }: PendingUpload) {
  const { t } = useTranslation();
  return (
    <Tooltip direction="top" content={t("chat:input.uploadingFile")}>
      <figure className={`${styles.image} ${styles.pending}`}>
        <span className={`${styles.preview} ${styles.shimmer}`}>
          {previewUrl && <img src={previewUrl} alt="" />}
          <Spinner size={22} />
        </span>
        <figcaption className={styles.caption}>{name}</figcaption>
      </figure>
    </Tooltip>
  );
}
