/*
 * Makes its children a button that opens the attached file. They are returned bare while the
 * message is being edited, without a project path, or if isSafeMediaRef rejects the media
 * reference.
 */
import type { ReactNode } from "react";
import type { FileAttachment } from "../../../../contract";
import { useChatStore } from "../../../chat";
import { mediaRefPath } from "../../../context";
import { openClickedFile } from "../../../files";
import { isSafeMediaRef } from "../../media/mediaPreviewUrl";
import styles from "./OpensAttachment.module.css";

interface OpensAttachmentProps {
  file: FileAttachment;
  chatId: string;
  isEditing: boolean;
  children: ReactNode;
}

/** Opens the chat's copy of an attached document on a click, and not the text that was extracted from it. */
export function OpensAttachment({ file, chatId, isEditing, children }: OpensAttachmentProps) {
  const projectPath = useChatStore(({ currentPath }) => currentPath);
  const mediaRef = file.extracted?.rawMediaRef ?? file.mediaRef;
  // Has to come before mediaRefPath, so that a path is built only from a reference that passed the
  // check.
  if (isEditing || !projectPath || !isSafeMediaRef(mediaRef)) return children;
  const open = () => void openClickedFile(mediaRefPath({ projectPath, chatId, mediaRef }), { chatId });
  return (
    <button type="button" className={styles.open} onClick={open}>
      {children}
    </button>
  );
}
