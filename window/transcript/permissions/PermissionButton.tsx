import type { ComponentProps, MouseEventHandler } from "react";
import { singleClick } from "../../kit";
import styles from "./PermissionButton.module.css";

interface PermissionButtonProps extends ComponentProps<"button"> {
  variant: "no" | "yes" | "outline" | "yes-warning" | "outline-warning";
  onClick: MouseEventHandler<HTMLButtonElement>;
}

export const PermissionButton = ({ variant, onClick, ...props }: PermissionButtonProps) => (
  <button
    type="button"
    className={styles.button}
    data-variant={variant}
    data-allows={variant === "no" ? "nothing" : undefined}
    onClick={singleClick(onClick)}
    {...props}
  />
);
