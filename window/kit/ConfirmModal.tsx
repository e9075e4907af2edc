import { type ComponentProps, type ReactNode, useId, useLayoutEffect, useRef } from "react";
import styles from "./ConfirmModal.module.css";
import { Dialog, DialogButtons, DialogTitle } from "./Dialog";
import { useGivingWay } from "./hooks/useGivingWay";
import { prefersReducedMotion } from "./hooks/usePrefersReducedMotion";
import { getModalMotionVariants } from "./modalMotion";

interface ConfirmModalProps {
  title: ReactNode;
  children?: ReactNode;
  /** the buttons; give `autoFocus` to the safe one */
  actions: ReactNode;
  tone?: "default" | "danger";
  onCancel: () => void;
  /** the question doesn't follow from a click or key, so it mustn't interrupt a user who is typing */
  comesByItself?: boolean;
  /** the question was answered and is fading out; see `usePresence` */
  isLeaving?: boolean;
  /** test ids of the dimmed area and the dialog */
  testIds?: { backdrop: string; dialog: string };
}

export const ConfirmModal = (props: ConfirmModalProps) =>
  props.comesByItself ? <UnaskedQuestion {...props} /> : <Question {...props} />;

function UnaskedQuestion(props: ConfirmModalProps) {
  const { isAside, handlers } = useGivingWay(props.isLeaving);
  return !isAside && <Question {...props} handlers={handlers} />;
}

function Question({
  title,
  children,
  actions,
  tone = "default",
  onCancel,
  isLeaving = false,
  testIds,
  handlers,
}: ConfirmModalProps & { handlers?: ComponentProps<"div"> }) {
  const id = useId();
  const card = useRef<HTMLDivElement>(null);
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
      {...handlers}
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
