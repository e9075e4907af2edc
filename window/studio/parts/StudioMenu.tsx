/*
 * Joins a button drawn by the caller to a kit menu. The button's rectangle doubles as the open
 * state: a click measures the button and mounts the menu there, and closing clears the rectangle,
 * which also resets aria-expanded.
 */
import { type MouseEvent, type ReactNode, useState } from "react";
import { Menu, type MenuItem } from "../../kit";
import styles from "./parts.module.css";

export interface StudioMenuItem extends MenuItem {
  /** a second line */
  description?: string;
}

interface Trigger {
  "aria-haspopup": "menu";
  "aria-expanded": boolean;
  onClick(event: MouseEvent): void;
}

interface StudioMenuProps {
  label: string;
  header?: string | null;
  /**
   * Entries may be false or undefined, so that callers can write a condition in place; these are
   * dropped before the menu gets the list.
   */
  items: (StudioMenuItem | false | undefined)[];
  /** draws the button that opens the menu */
  children(trigger: Trigger): ReactNode;
}

export function StudioMenu({ label, header, items, children }: StudioMenuProps) {
  const [anchorRect, setAnchorRect] = useState<DOMRect>();
  // Moves the description into the label as a second line. testId comes after the spread, so it
  // replaces one set by the caller.
  const toMenuItem = ({ description, ...item }: StudioMenuItem): MenuItem => ({
    ...item,
    testId: `studio-menu-item-${item.id}`,
    label: (
      <>
        {item.label}
        {description && <small className={styles.description}>{description}</small>}
      </>
    ),
  });
  return (
    <>
      {children({
        "aria-haspopup": "menu",
        "aria-expanded": anchorRect !== undefined,
        // currentTarget is the element with the handler, so a click on an icon inside it still
        // measures the whole button.
        onClick: (event) => setAnchorRect(event.currentTarget.getBoundingClientRect()),
      })}
      {anchorRect && (
        <Menu
          ariaLabel={label}
          anchorRect={anchorRect}
          align="start"
          onClose={() => setAnchorRect(undefined)}
          items={[
            ...(header ? [{ id: "header", label: header, disabled: true }] : []),
            ...items.flatMap((item) => (item ? toMenuItem(item) : [])),
          ]}
        />
      )}
    </>
  );
}
