/*
 * A button that exposes its variant as `data-variant`, which `PermissionShell` also uses to find
 * its yes button.
 */
import type { ComponentProps } from "react";
import styles from "./PermissionButton.module.css";

interface PermissionButtonProps extends ComponentProps<"button"> {
  variant: "no" | "yes" | "outline" | "yes-warning" | "outline-warning";
}

/**
 * `props` come last, so a caller can set `data-allows` itself, as Cancel in `PermissionShell`
 * does.
 */
export const PermissionButton = ({ variant, ...props }: PermissionButtonProps) => (
  <button
    type="button"
    className={styles.button}
    data-variant={variant}
    data-allows={variant === "no" ? "nothing" : undefined}
    {...props}
  />
);
