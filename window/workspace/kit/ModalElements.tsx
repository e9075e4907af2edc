/*
 * Styled parts for building dialogs, which hand all other props, handlers included, to the element
 * or Button they wrap. A caller's class is added to the part's own class and doesn't replace it.
 */
import type { ComponentProps } from "react";
import { Button, type ButtonProps } from "./Button";
import styles from "./ModalElements.module.css";

const join = (own: string, given?: string) => (given ? `${own} ${given}` : own);

export const ModalOverlay = ({ className, ...props }: ComponentProps<"div">) => (
  <div className={join(styles.overlay, className)} {...props} />
);

/**
 * The role and aria-modal stand before the spread, so a caller's props can override them.
 */
export const ModalContent = ({ className, ...props }: ComponentProps<"div">) => (
  <div role="dialog" aria-modal="true" className={join(styles.content, className)} {...props} />
);

export const ModalTitle = ({ className, ...props }: ComponentProps<"h3">) => (
  <h3 className={join(styles.title, className)} {...props} />
);

export const ModalButtons = ({ className, ...props }: ComponentProps<"div">) => (
  <div className={join(styles.buttons, className)} {...props} />
);

/**
 * Without "variant", primary alone chooses between the two looks.
 */
interface ModalButtonProps extends Omit<ButtonProps, "variant"> {
  primary?: boolean;
}

export const ModalButton = ({ primary = false, className, ...props }: ModalButtonProps) => (
  <Button className={join(primary ? styles.primary : styles.plain, className)} {...props} />
);
