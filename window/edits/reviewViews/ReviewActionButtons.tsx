import type { ComponentProps } from "react";
import { styledElement } from "../../kit";
import styles from "./ReviewActionButtons.module.css";

interface DiffActionProps extends ComponentProps<"button"> {
  /** whether the button is transparent until the pointer is over it */
  muted?: boolean;
}

const diffAction =
  (kind: string) =>
  ({ muted = true, className = "", ...props }: DiffActionProps) => (
    <button
      type="button"
      className={`${styles.action} ${styles[kind]} ${className}`}
      data-muted={muted || undefined}
      {...props}
    />
  );

export const DiffNeutral = diffAction("neutral");
export const DiffAccept = diffAction("accept");
export const DiffRevert = diffAction("revert");

/** Keeps its buttons transparent until the pointer is over it. */
export const ReviewFileActionsHoverWrap = styledElement("div", styles.hoverWrap);
