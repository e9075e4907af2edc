import { fileSystemService } from "../../files";
import { useTranslation } from "../../i18n";
import { Button } from "../../kit";
import styles from "./ClosedFileNotice.module.css";
import type { OpenFile, OpenFileState } from "./openFiles/OpenFile";

const largeFileMessage = (size: number): string =>
  `\u26A0\uFE0F  File Too Large to Display

File size: ${(size / 2 ** 20).toFixed(2)} MB
Maximum supported size: 10 MB

Large files cannot be opened in the editor because:
• No LLM today can process more than 10M tokens of context
• Loading large files into memory would cause the app to crash

Consider breaking this file into smaller chunks or viewing it externally.`;

/** Replaces the editor if the file is too large or can't be read. */
export function ClosedFileNotice({ file, state }: { file: OpenFile; state: OpenFileState }) {
  const { t } = useTranslation();
  const isLarge = state.stage === "tooLarge";
  return (
    <div className={styles.notice}>
      <h2>{isLarge ? t("fileBrowser:editor.largeFileTitle") : t("fileBrowser:editor.unreadable")}</h2>
      <p>{isLarge ? largeFileMessage(state.size) : state.reason}</p>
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
  return (
    <Button onClick={() => void fileSystemService.revealInFileManager(path)}>
      {t("fileBrowser:editor.openInFinder")}
    </Button>
  );
}
