/*
 * Shows the composer's non-image attachments as chips, followed by chips for files that are still
 * uploading. Finished files come from the prompt field `attachments`, pending ones from the
 * composer store, and both are split from the images by the same kind of test that `ImageStrip`
 * uses the other way round. Only finished files have a remove button.
 */
import type { FileAttachment } from "../../../contract";
import { isVideoMime } from "../../catalogue";
import { useTranslation } from "../../i18n";
import { FileTypeIcon, Spinner, Tooltip, VideoIcon } from "../../kit";
import { removeComposerAttachment } from "../attachments/attachmentList";
import { useComposer } from "../chatInput/composerContext";
import { useComposerState } from "../chatInput/composerStore";
import { usePromptField } from "../chatInput/promptFields";
import { isImageAttachment } from "./ImageStrip";
import { RemoveButton } from "./RemoveButton";
import styles from "./strips.module.css";

/** The attached files that aren't images. */
export function FileStrip() {
  const { t } = useTranslation();
  const { chatId } = useComposer();
  const files = usePromptField(chatId, "attachments").filter((attachment) => !isImageAttachment(attachment));
  // Uploads carry their own `isImage` flag, so the MIME test for attachments isn't needed here.
  const uploads = useComposerState(chatId, "uploads").filter(({ isImage }) => !isImage);
  // The hooks stand above this return because React needs them in the same order on every render.
  if (files.length + uploads.length === 0) return null;
  return (
    <div className={styles.strip}>
      {files.map((file) => (
        <FileChip key={file.mediaRef ?? file.path ?? file.name} file={file} />
      ))}
      {uploads.map(({ id, name }) => (
        <Tooltip key={id} direction="top" content={t("chat:input.uploadingFile")}>
          <span className={`${styles.chip} ${styles.pendingChip} ${styles.shimmer}`}>
            <Spinner size={14} />
            <span className={styles.chipName}>{name}</span>
          </span>
        </Tooltip>
      ))}
    </div>
  );
}

function FileChip({ file }: { file: FileAttachment }) {
  const { t } = useTranslation();
  const { chatId, editor } = useComposer();
  const { name, fileType, fileSize } = file;
  // In units of 1,048,576 bytes with two decimals: 1,572,864 bytes become "1.50", and 5,000 bytes
  // become "0.00".
  const size = (fileSize / 1_048_576).toFixed(2);
  return (
    <Tooltip direction="top" content={t("chat:input.fileChip.title", { filename: name, size })}>
      <span className={styles.chip}>
        {isVideoMime(fileType) ? <VideoIcon size={14} /> : <FileTypeIcon name={name} />}
        <span className={styles.chipName}>{name}</span>
        <RemoveButton
          name={name}
          onClick={() => {
            // The focused button disappears with its chip, so the focus moves to the editor and
            // the user can go on typing.
            removeComposerAttachment(chatId, file);
            editor.current?.focus();
          }}
        />
      </span>
    </Tooltip>
  );
}
