/*
 * Keeps a menu's open state as the rectangle of the button that opened it. A click measures the
 * button, which mounts Menu at that place; Menu's onClose clears the rectangle and unmounts it.
 */
import { type MouseEvent, type ReactNode, useState } from "react";
import { Menu, type MenuProps } from "./Menu";

interface MenuButtonProps extends Omit<MenuProps, "anchorRect" | "onClose"> {
  /** draws the button, which has to take these props */
  children(button: {
    "aria-haspopup": "menu";
    "aria-expanded": boolean;
    onClick(event: MouseEvent): void;
  }): ReactNode;
}

export function MenuButton({ children, ...menu }: MenuButtonProps) {
  const [anchorRect, setAnchorRect] = useState<DOMRect>();
  return (
    <>
      {children({
        "aria-haspopup": "menu",
        "aria-expanded": anchorRect !== undefined,
        // currentTarget is the element with the handler, even when the click lands on an icon
        // inside it.
        onClick: ({ currentTarget }) => setAnchorRect(currentTarget.getBoundingClientRect()),
      })}
      {anchorRect && <Menu {...menu} anchorRect={anchorRect} onClose={() => setAnchorRect(undefined)} />}
    </>
  );
}
