/*
 * Draws one button of the rail with its tooltip, and derives its CSS class, test id and companion
 * target from the id.
 */
import type { MouseEvent, ReactNode } from "react";
import { Tooltip } from "../../kit";
import styles from "./SidePanelColumn.module.css";

interface RailButtonProps {
  id: string;
  /** the tooltip */
  title: string;
  /** the accessible name, if it says more than the tooltip */
  label?: string;
  icon: ReactNode;
  /**
   * False is turned into undefined, so the data-selected attribute is absent rather than "false".
   */
  selected?: boolean;
  /**
   * Left undefined, it drops aria-pressed, and the button isn't announced as a toggle.
   */
  pressed?: boolean;
  onClick: (event: MouseEvent<HTMLButtonElement>) => void;
}

/**
 * An id that isn't listed here gives undefined, which leaves the attribute out.
 */
const COMPANION_TARGETS: Partial<Record<string, string>> = {
  folder: "side-panel-files",
  settings: "settings-icon",
  companion: "companion-sidebar-icon",
};

export const RailButton = ({
  id,
  title,
  label = title,
  icon,
  selected,
  pressed,
  onClick,
}: RailButtonProps) => (
  <Tooltip content={title} direction="right" delay={500}>
    <button
      type="button"
      aria-label={label}
      aria-pressed={pressed}
      className={`side-panel-button-${id} ${styles.button}`}
      data-testid={`side-panel-button-${id}`}
      data-companion-target={COMPANION_TARGETS[id]}
      data-selected={selected || undefined}
      onClick={onClick}
    >
      {icon}
    </button>
  </Tooltip>
);
