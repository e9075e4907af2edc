/*
 * Draws a row of pictures, each in an AttachmentFrame. Whether onRemove is given decides the mode:
 * with it the pictures are plain and the frame offers removal, without it each picture is a button
 * that hands the whole list of addresses and its own index to the chat store. Thumbnails and
 * viewer share one list of addresses, so an index means the same picture in both.
 */
import { contentAddress } from "../../../bridge";
import { chatStore } from "../../../chat";
import { useTranslation } from "../../../i18n";
import { AttachmentFrame } from "./AttachmentFrame";
import styles from "./ImageAttachmentDisplay.module.css";

interface AttachedImage {
  /** identifies the image when it's removed */
  key: string;
  url: string;
  name?: string;
}

interface AttachedImagesProps {
  chatId: string;
  images: readonly AttachedImage[];
  testId: string;
  /**
   * If set, the pictures can be removed but no longer opened.
   */
  onRemove?: (key: string) => void;
}

/** A single image keeps its shape, several are equal tiles. A click opens all of them in the viewer. */
export function AttachedImages({ chatId, images, testId, onRemove }: AttachedImagesProps) {
  const { t } = useTranslation();
  const urls = images.map(({ url }) => contentAddress(url));
  const open = (index: number) => chatStore.getState().setImageCarouselState({ index, images: urls, chatId });
  // Passed on as `isAlone || undefined`, so that several images have no data-alone attribute at
  // all. React would write false as the text "false", which a [data-alone] selector still matches.
  const isAlone = images.length === 1;

  return (
    <div className={styles.row}>
      {images.map(({ key, name }, index) => {
        const numbered = t("chat:imageAttachmentDisplay.imageNumber", { number: index + 1 });
        // Without a name, a lone image gets the generic word and one of several gets its position
        // counted from 1: index 1 is shown as number 2.
        const label = name ?? (isAlone ? t("fileBrowser:files.image") : numbered);
        const picture = <img src={urls[index]} alt={name ?? `user-upload-${index}`} loading="lazy" />;
        return (
          <AttachmentFrame key={key} title={name} onRemove={onRemove && (() => onRemove(key))}>
            {onRemove ? (
              <span className={styles.image} data-alone={isAlone || undefined}>
                {picture}
              </span>
            ) : (
              <button
                type="button"
                className={styles.image}
                data-alone={isAlone || undefined}
                data-testid={testId}
                aria-label={
                  name
                    ? t("chat:input.preview.expandNamed", { name })
                    : t("chat:input.preview.expandNumbered", { index: index + 1, count: images.length })
                }
                onClick={() => open(index)}
              >
                {picture}
              </button>
            )}
            <span className={styles.label}>{label}</span>
          </AttachmentFrame>
        );
      })}
    </div>
  );
}
