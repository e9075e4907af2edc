import type { ComponentProps } from "react";
import { styledElement } from "../../kit";
import styles from "./ReviewActionButtons.module.css";

interface DiffActionProps extends ComponentProps<"button"> {
  /** see-through until it is pointed at */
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

/** The buttons by which a review decides, wherever they stand. */
export const DiffNeutral = diffAction("neutral");
export const DiffAccept = diffAction("accept");
export const DiffRevert = diffAction("revert");

/** Keeps its buttons see-through until it is pointed at. */
export const ReviewFileActionsHoverWrap = styledElement("div", styles.hoverWrap);
