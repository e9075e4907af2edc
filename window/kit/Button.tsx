import type { ComponentProps } from "react";
import styles from "./Button.module.css";
import { Spinner } from "./Spinner";

export interface ButtonProps extends ComponentProps<"button"> {
  /** "primary" for the main action of a view, "danger" for actions that can't be undone */
  variant?: "primary" | "secondary" | "danger" | "quiet";
  /** shows a spinner and ignores clicks */
  busy?: boolean;
  /** keeps the focus while the button is busy or disabled */
  keepsFocus?: boolean;
  /** for a row or a card */
  small?: boolean;
}

export const Button = ({
  variant = "secondary",
  busy = false,
  small = false,
  keepsFocus = false,
  disabled,
  onClick,
  className = "",
  children,
  ...props
}: ButtonProps) => (
  <button
    type="button"
    className={`${styles.button} ${styles[variant]} ${small ? styles.small : ""} ${className}`}
    disabled={!keepsFocus && (disabled || busy)}
    aria-disabled={(keepsFocus && (disabled || busy)) || undefined}
    onClick={disabled || busy ? undefined : onClick}
    aria-busy={busy || undefined}
    {...props}
  >
    {busy && <Spinner size={12} />}
    {children}
  </button>
);
