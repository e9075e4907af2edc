/*
 * Lists the text files of a message by name, type and size, each wrapped in OpensAttachment.
 * Removal isn't carried out here: the button reports the file's attachmentKey, and the file
 * vanishes once the parent passes that key back in removedFileIds.
 */
import type { FileAttachment } from "../../../../contract";
import { useTranslation } from "../../../i18n";
import { formatByteSize } from "../../format/amounts";
import { attachmentKey, isTextFile } from "./attachmentKinds";
import styles from "./FileAttachmentMetadataList.module.css";
import { OpensAttachment } from "./OpensAttachment";

interface FileAttachmentMetadataListProps {
  chatId: string;
  files: readonly FileAttachment[];
  isEditing: boolean;
  removedFileIds: readonly string[];
  onRemove(key: string): void;
}

/** The plain text files of a message, which are listed without a preview. */
export function FileAttachmentMetadataList(props: FileAttachmentMetadataListProps) {
  const { t } = useTranslation();
  // The same key filters the files, identifies the list items and is reported on removal, so files
  // with equal keys disappear together.
  const files = props.files.filter(
    (file) => isTextFile(file) && !props.removedFileIds.includes(attachmentKey(file)),
  );
  // Checked after filtering, so a message whose text files were all removed leaves no empty list.
  if (files.length === 0) return null;
  return (
    <ul className={styles.list}>
      {files.map((file) => (
        <li key={attachmentKey(file)}>
          <OpensAttachment file={file} chatId={props.chatId} isEditing={props.isEditing}>
            {t("chat:input.attachmentDetails", {
              filename: file.name,
              type: file.fileType,
              size: formatByteSize(file.fileSize),
            })}
          </OpensAttachment>
          {props.isEditing && (
            <button
              type="button"
              className={styles.remove}
              aria-label={t("chat:message.removeAttachment")}
              onClick={() => props.onRemove(attachmentKey(file))}
            >
              {t("common:buttons.remove")}
            </button>
          )}
        </li>
      ))}
    </ul>
  );
}
