/*
 * Wraps one attachment and, if it gets onRemove, puts a remove button after it. The frame keeps no
 * state: whoever draws it decides whether removal is offered and what it does.
 */
import type { ReactNode } from "react";
import { useTranslation } from "../../../i18n";
import { CloseIcon } from "../../../kit";
import styles from "./ImageAttachmentDisplay.module.css";

interface AttachmentFrameProps {
  onRemove?: () => void;
  title?: string;
  children: ReactNode;
}

/** An attachment with a button to remove it while the message is being edited. */
export function AttachmentFrame({ onRemove, title, children }: AttachmentFrameProps) {
  const { t } = useTranslation();
  const label = t("chat:message.removeAttachment");
  return (
    <div className={styles.frame} title={title}>
      {children}
      {onRemove && (
        <button
          type="button"
          data-serial-clicks
          className={styles.remove}
          title={label}
          aria-label={label}
          onClick={(event) => {
            // Keeps the click from also reaching React click handlers on the elements around the
            // frame.
            event.stopPropagation();
            onRemove();
          }}
        >
          <CloseIcon size={11} />
        </button>
      )}
    </div>
  );
}
