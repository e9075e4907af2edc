import type { ComponentProps } from "react";
import styles from "./Button.module.css";
import { Spinner } from "./Spinner";

export interface ButtonProps extends ComponentProps<"button"> {
  /** "primary" for the one thing the view is about, "danger" for what can't be taken back */
  variant?: "primary" | "secondary" | "danger" | "quiet";
  /** shows a spinner and takes no clicks */
  busy?: boolean;
  /** while it is busy or disabled, the keyboard can stay on it */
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
