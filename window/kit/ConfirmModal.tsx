import { type ReactNode, useId } from "react";
import styles from "./ConfirmModal.module.css";
import { ModalPortal } from "./ModalPortal";

interface ConfirmModalProps {
  title: ReactNode;
  children?: ReactNode;
  /** the buttons; give the safe one `autoFocus` */
  actions: ReactNode;
  tone?: "default" | "danger";
  onCancel: () => void;
  /** names the dimmed area and the dialog for tests */
  testIds?: { backdrop: string; dialog: string };
}

/** Asks before something is done. */
export function ConfirmModal({
  title,
  children,
  actions,
  tone = "default",
  onCancel,
  testIds,
}: ConfirmModalProps) {
  const id = useId();
  return (
    <ModalPortal onCancel={onCancel} className={styles.backdrop} data-testid={testIds?.backdrop}>
      <div
        role="alertdialog"
        aria-modal="true"
        aria-labelledby={`${id}-title`}
        aria-describedby={`${id}-body`}
        data-testid={testIds?.dialog}
        className={`${styles.card} ${styles[tone]}`}
      >
        <h3 id={`${id}-title`} className={styles.title}>
          {title}
        </h3>
        <div id={`${id}-body`} className={styles.body}>
          {children}
        </div>
        <div className={styles.actions}>{actions}</div>
      </div>
    </ModalPortal>
  );
}
