import { type ReactNode, useId, useLayoutEffect, useRef } from "react";
import styles from "./ConfirmModal.module.css";
import { Dialog, DialogButtons, DialogTitle } from "./Dialog";
import { prefersReducedMotion } from "./hooks/usePrefersReducedMotion";
import { useSettledKeys } from "./hooks/useSettledKeys";
import { getModalMotionVariants } from "./modalMotion";

interface ConfirmModalProps {
  title: ReactNode;
  children?: ReactNode;
  /** the buttons; give the safe one `autoFocus` */
  actions: ReactNode;
  tone?: "default" | "danger";
  onCancel: () => void;
  /** nobody has just asked for it: no key answers it that was meant for what the user was writing */
  comesByItself?: boolean;
  /** it is answered and plays its exit; see `usePresence` */
  isLeaving?: boolean;
  /** names the dimmed area and the dialog for tests */
  testIds?: { backdrop: string; dialog: string };
}

/** Asks before something is done. */
export function ConfirmModal({
  title,
  children,
  actions,
  tone = "default",
  comesByItself = false,
  onCancel,
  isLeaving = false,
  testIds,
}: ConfirmModalProps) {
  const id = useId();
  const card = useRef<HTMLDivElement>(null);
  const guardKeys = useSettledKeys();
  useLayoutEffect(() => {
    if (!card.current?.animate) return;
    const { backdrop, modal } = getModalMotionVariants(prefersReducedMotion());
    const way = isLeaving ? "exit" : "enter";
    card.current.parentElement?.animate(...backdrop[way]);
    if (modal) card.current.animate(...modal[way]);
  }, [isLeaving]);
  return (
    <Dialog
      ref={card}
      role="alertdialog"
      aria-labelledby={`${id}-title`}
      aria-describedby={`${id}-body`}
      data-testid={testIds?.dialog}
      data-asks
      className={`${styles.frame} ${tone === "danger" ? styles.danger : ""}`}
      onKeyDownCapture={comesByItself ? guardKeys : undefined}
      backdrop={{ inert: isLeaving, className: styles.backdrop, "data-testid": testIds?.backdrop }}
      onCancel={onCancel}
    >
      <DialogTitle id={`${id}-title`}>{title}</DialogTitle>
      <div id={`${id}-body`} className={styles.body}>
        {children}
      </div>
      <DialogButtons>{actions}</DialogButtons>
    </Dialog>
  );
}
