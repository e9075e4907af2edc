/*
 * Shows a returned picture as a thumbnail with its name, type and sizes, and opens it in the image
 * carousel on a click. If the picture can't be loaded, a message replaces the whole view,
 * including the button that would enlarge it.
 */
import { useState } from "react";
import { chatStore } from "../../../chat";
import { useTranslation } from "../../../i18n";
import { useShownChatId } from "../../chatContext/chatId";
import { formatByteSize } from "../../format/amounts";
import styles from "./ScreenshotOutput.module.css";
import type { ScreenshotImage } from "./screenshot";

/** A picture that a tool returned. A click enlarges it. */
export function ScreenshotOutput({ image }: { image: ScreenshotImage }) {
  const { t } = useTranslation();
  const chatId = useShownChatId() ?? "";
  const [isBroken, setBroken] = useState(false);
  // The sizes are tested against 0 below, so an unknown size given as 0 leaves out its line.
  const { source, mimeType, fileName, fileSize, optimizedSize } = image;
  if (isBroken) return <div className={styles.broken}>{t("chat:toolCall.screenshot.renderFailed")}</div>;

  // The carousel gets this picture alone, hence index 0. The store is read at the click through
  // getState, so its changes don't render this component again.
  const enlarge = () => chatStore.getState().setImageCarouselState({ images: [source], index: 0, chatId });
  return (
    <div className={styles.screenshot}>
      <button type="button" className={styles.thumbnail} onClick={enlarge}>
        <img src={source} alt={fileName} onError={() => setBroken(true)} />
      </button>
      <div className={styles.facts}>
        <span>{fileName}</span>
        <span>{mimeType}</span>
        {fileSize > 0 && (
          <span>{t("chat:toolCall.screenshot.originalSize", { size: formatByteSize(fileSize) })}</span>
        )}
        {optimizedSize > 0 && (
          <span>{t("chat:toolCall.screenshot.optimizedSize", { size: formatByteSize(optimizedSize) })}</span>
        )}
        <span className={styles.hint}>{t("chat:toolCall.screenshot.clickToExpand")}</span>
      </div>
    </div>
  );
}
