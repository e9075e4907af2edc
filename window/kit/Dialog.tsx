import type { ComponentProps } from "react";
import styles from "./Dialog.module.css";
import { ModalPortal } from "./ModalPortal";
import { styledElement } from "./styledElement";

interface DialogProps extends ComponentProps<"div"> {
  onCancel: () => void;
  /** for the dimmed area behind the dialog */
  backdrop?: Omit<ComponentProps<typeof ModalPortal>, "children" | "onCancel"> & { "data-testid"?: string };
}

/** The frame of a dialog over the dimmed window. Its size is set by `className`. */
export const Dialog = ({ onCancel, backdrop, className = "", ...props }: DialogProps) => (
  <ModalPortal
    {...backdrop}
    onCancel={onCancel}
    className={`${styles.backdrop} ${backdrop?.className ?? ""}`}
  >
    <div role="dialog" aria-modal="true" className={`${styles.frame} ${className}`} {...props} />
  </ModalPortal>
);

export const DialogTitle = styledElement("h2", styles.title);
export const DialogButtons = styledElement("div", styles.buttons);
