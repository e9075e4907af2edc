/*
 * Wraps a native button in a tooltip, as the shared base of the composer's controls. A disabled
 * button is only marked with `aria-disabled`, so the browser still delivers its clicks and the
 * handler has to drop them.
 */
import type { ComponentProps, ReactNode } from "react";
import { Tooltip } from "../../kit";
import styles from "./ControlButton.module.css";

interface ControlButtonProps extends Omit<ComponentProps<"button">, "disabled"> {
  /** the accessible name */
  label: string;
  tooltip: ReactNode;
  forceTooltip?: boolean;
  hideTooltip?: boolean;
  look?: "pill" | "square" | "round";
  /** the button can still get the focus, so that its tooltip can say why it's disabled */
  isDisabled?: boolean;
  children: ReactNode;
}

/**
 * `onClick` is taken out of `props`, because the spread comes last and would otherwise replace the
 * guarded handler.
 */
export const ControlButton = ({
  label,
  tooltip,
  forceTooltip,
  hideTooltip,
  look = "pill",
  isDisabled = false,
  className = "",
  onClick,
  ...props
}: ControlButtonProps) => (
  <Tooltip
    content={tooltip}
    direction="top"
    delay={500}
    forceOpen={forceTooltip}
    disabled={hideTooltip || !tooltip}
  >
    <button
      type="button"
      aria-label={label}
      aria-disabled={isDisabled || undefined}
      className={`${styles.button} ${styles[look]} ${className}`}
      onClick={(event) => !isDisabled && onClick?.(event)}
      {...props}
    />
  </Tooltip>
);
