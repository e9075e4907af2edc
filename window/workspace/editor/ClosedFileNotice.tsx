/*
 * Explains why a file isn't shown in the editor and offers the one step that fits. A file that is
 * too large can be revealed in the file manager, since trying again wouldn't make it smaller. One
 * that can't be read shows the reason, and its button has the file follow the disk again.
 */
import { fileSystemService, revealText } from "../../files";
import { formatDecimal, useTranslation } from "../../i18n";
import { Button } from "../../kit";
import styles from "./ClosedFileNotice.module.css";
import type { OpenFile, OpenFileState } from "./openFiles/OpenFile";

/** Replaces the editor if the file is too large or can't be read. */
export function ClosedFileNotice({ file, state }: { file: OpenFile; state: OpenFileState }) {
  const { t } = useTranslation();
  // The size is divided by 2 ** 20, so 52428800 is shown as 50.
  const isLarge = state.stage === "tooLarge";
  return (
    <div className={styles.notice}>
      <h2>{isLarge ? t("fileBrowser:editor.largeFileTitle") : t("fileBrowser:editor.unreadable")}</h2>
      <p>
        {isLarge
          ? t("fileBrowser:editor.largeFile", { size: formatDecimal(state.size / 2 ** 20, 2) })
          : state.reason}
      </p>
      {isLarge ? (
        <RevealButton path={file.path} />
      ) : (
        <Button onClick={() => void file.followDisk()}>{t("common:buttons.retry")}</Button>
      )}
    </div>
  );
}

export function RevealButton({ path }: { path: string }) {
  const { t } = useTranslation();
  return <Button onClick={() => void fileSystemService.revealInFileManager(path)}>{t(revealText)}</Button>;
}
