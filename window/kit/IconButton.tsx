/*
 * Wraps a button that shows nothing but an icon in a tooltip, and passes the remaining props on to
 * the button element.
 */
import type { ComponentProps } from "react";
import styles from "./IconButton.module.css";
import type { Icon } from "./icons";
import { Tooltip, type TooltipProps } from "./Tooltip";

interface IconButtonProps extends Omit<ComponentProps<"button">, "children"> {
  icon: Icon;
  /** the accessible name, also shown as the tooltip */
  label: string;
  iconSize?: number;
  /**
   * Spread after the defaults, so it can replace the direction, the delay or even the label as the
   * content.
   */
  tooltip?: Partial<Omit<TooltipProps, "children">>;
}

export const IconButton = ({
  icon: Icon,
  label,
  iconSize = 16,
  tooltip,
  className = "",
  ...props
}: IconButtonProps) => (
  <Tooltip content={label} direction="bottom" delay={500} {...tooltip}>
    <button type="button" aria-label={label} className={`${styles.button} ${className}`} {...props}>
      <Icon size={iconSize} />
    </button>
  </Tooltip>
);
