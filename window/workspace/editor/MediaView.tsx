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

/** A picture or video to look at. */
export function MediaView({ path, mode }: MediaViewProps) {
  const { t } = useTranslation();
  const kind = mediaKindOf(path);
  const [data, setData] = useMediaData(kind === "pdf" ? null : path);
  // Its bytes are no picture or film, or none that a browser can show.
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
        // biome-ignore lint/a11y/useMediaCaption: a file of the project has none
        <video className={styles.fitted} src={data} controls onError={giveUp} />
      ) : mode === "fit" ? (
        <img className={styles.fitted} src={data} alt="" onError={giveUp} />
      ) : (
        <PannedImage src={data} onError={giveUp} />
      )}
    </div>
  );
}

/** The file as an address that shows it: undefined while it loads, null when there is none. */
function useMediaData(path: string | null) {
  const [data, setData] = useState<string | null>();
  useEffect(() => {
    if (!path) return;
    let isOver = false;
    const take = (loaded: string | null) => {
      if (!isOver) setData(loaded);
    };
    const load = () => fileSystemService.readFileAsDataUrl(path).then(take, () => take(null));
    const follow = (_event: unknown, change: { path: string }) => {
      if (change.path === path) void load();
    };
    void load();
    window.hostAPI.onFileChange(follow);
    return () => {
      isOver = true;
      window.hostAPI.removeFileChangeListener(follow);
    };
  }, [path]);
  return [data, setData] as const;
}
