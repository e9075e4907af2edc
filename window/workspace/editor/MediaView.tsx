/*
 * Shows a project's picture or video from a data URL, or a notice for a PDF or a file that can't
 * be shown. The kind found from the path picks the branch, and the mode matters only for images.
 * The data has three states: undefined, null and the URL. A failed read and the browser's own
 * error event both end in null, so they lead to the same notice with the reveal button.
 */
import { useEffect, useState } from "react";
import { fileSystemService, mediaKindOf } from "../../files";
import { useTranslation } from "../../i18n";
import { FileIcon } from "../../kit";
import { RevealButton } from "./ClosedFileNotice";
import styles from "./MediaView.module.css";
import { PannedImage } from "./PannedImage";

export type ImageMode = "fit" | "actual";

interface MediaViewProps {
  path: string;
  mode: ImageMode;
}

export function MediaView({ path, mode }: MediaViewProps) {
  const { t } = useTranslation();
  const kind = mediaKindOf(path);
  // Runs before the early return for PDFs, since React needs the same hooks in the same order at
  // each render. With a null path it loads nothing.
  const [data, setData] = useMediaData(kind === "pdf" ? null : path);
  // Called if the browser can't show the file as a picture or video.
  const giveUp = () => setData(null);
  if (kind === "pdf")
    return (
      <div className={styles.media}>
        <FileIcon size={64} />
        <p>{t("fileBrowser:editor.pdfPreviewUnavailable")}</p>
      </div>
    );
  if (data === undefined) return <p className={styles.media}>{t("fileBrowser:editor.loadingPreview")}</p>;
  if (data === null)
    return (
      <div className={styles.media}>
        <p>{t("fileBrowser:editor.previewUnavailable")}</p>
        <RevealButton path={path} />
      </div>
    );
  return (
    <div className={styles.media}>
      {kind === "video" ? (
        // biome-ignore lint/a11y/useMediaCaption: there are no captions for a project's file
        <video className={styles.fitted} src={data} controls onError={giveUp} />
      ) : mode === "fit" ? (
        <img className={styles.fitted} src={data} alt="" onError={giveUp} />
      ) : (
        <PannedImage src={data} onError={giveUp} />
      )}
    </div>
  );
}

/** The file's data URL: undefined while it loads, null if the file can't be shown. */
function useMediaData(path: string | null) {
  const [data, setData] = useState<string | null>();
  useEffect(() => {
    if (!path) return;
    // The cleanup sets this, so a read that ends after the path has changed or the view is gone
    // can't store the old file's data.
    let isOver = false;
    const take = (loaded: string | null) => {
      if (!isOver) setData(loaded);
    };
    // Also handed to `followFile`. A later read that succeeds replaces the null left by an earlier
    // failure.
    const load = () => fileSystemService.readFileAsDataUrl(path).then(take, () => take(null));
    void load();
    const unfollow = fileSystemService.followFile(path, load);
    return () => {
      isOver = true;
      unfollow();
    };
  }, [path]);
  return [data, setData] as const;
}
