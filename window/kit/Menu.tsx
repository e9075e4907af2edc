import { type ReactNode, useId, useState } from "react";
import { useCapturedKeys } from "./hooks/useCapturedKeys";
import { CheckIcon } from "./icons";
import styles from "./Menu.module.css";
import { Popover, type PopoverProps } from "./Popover";

export interface MenuItem {
  id: string;
  label: ReactNode;
  icon?: ReactNode;
  /** small text at the right: a count, a key */
  trailing?: ReactNode;
  /** makes it one choice of several, and tells whether it is the current one */
  selected?: boolean;
  disabled?: boolean;
  tone?: "default" | "accent" | "danger";
  separatorBefore?: boolean;
  testId?: string;
  onSelect: () => void;
}

interface MenuProps extends Pick<PopoverProps, "anchorRect" | "align" | "onClose"> {
  items: readonly MenuItem[];
  ariaLabel: string;
}

/** The index of the enabled item that a key reaches from the highlighted one, or -1. */
function reachedItem(key: string, items: readonly MenuItem[], highlighted: number): number {
  const enabled = items.flatMap((item, index) => (item.disabled ? [] : [index]));
  const position = enabled.indexOf(highlighted);
  const last = enabled.length - 1;
  const reached = {
    ArrowDown: position === last ? 0 : position + 1,
    ArrowUp: position <= 0 ? last : position - 1,
    Home: 0,
    End: last,
  }[key];
  return reached === undefined ? -1 : (enabled[reached] ?? -1);
}

/** A list of actions or choices beside the place that opened it, for the pointer and the keyboard alike. */
export function Menu({ items, ariaLabel, onClose, ...place }: MenuProps) {
  const [highlighted, setHighlighted] = useState(-1);
  const menuId = useId();
  const itemId = (index: number) => `${menuId}-${index}`;
  const hasIcons = items.some((item) => item.icon || item.selected !== undefined);

  const choose = (item: MenuItem | undefined) => {
    if (!item || item.disabled) return;
    item.onSelect();
    onClose();
  };

  useCapturedKeys((event) => {
    if (event.key === "Tab") return onClose();
    if (["ArrowDown", "ArrowUp", "Home", "End"].includes(event.key)) {
      const index = reachedItem(event.key, items, highlighted);
      setHighlighted(index);
      document.getElementById(itemId(index))?.scrollIntoView({ block: "nearest" });
    } else if (
      (event.key === "Enter" || event.key === " ") &&
      document.getElementById(menuId)?.contains(document.activeElement)
    ) {
      choose(items[highlighted]);
    } else return;
    event.preventDefault();
    event.stopPropagation();
  });

  return (
    <Popover
      id={menuId}
      role="menu"
      aria-label={ariaLabel}
      aria-activedescendant={highlighted < 0 ? undefined : itemId(highlighted)}
      className={styles.menu}
      onClose={onClose}
      {...place}
    >
      {items.map((item, index) => (
        <button
          type="button"
          key={item.id}
          id={itemId(index)}
          data-menu-item-id={item.id}
          data-testid={item.testId}
          tabIndex={-1}
          {...(item.selected === undefined
            ? { role: "menuitem" }
            : { role: "menuitemradio", "aria-checked": item.selected })}
          aria-disabled={item.disabled}
          className={`${styles.item} ${styles[item.tone ?? "default"]}`}
          data-highlighted={index === highlighted || undefined}
          data-separated={(item.separatorBefore && index > 0) || undefined}
          onPointerMove={() => !item.disabled && setHighlighted(index)}
          onClick={() => choose(item)}
        >
          {hasIcons && (
            <span className={styles.icon}>{item.selected ? <CheckIcon size={14} /> : item.icon}</span>
          )}
          <span className={styles.label}>{item.label}</span>
          {item.trailing && <span className={styles.trailing}>{item.trailing}</span>}
        </button>
      ))}
    </Popover>
  );
}
