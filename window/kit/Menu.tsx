import { type ReactNode, useEffect, useId, useLayoutEffect, useRef, useState } from "react";
import { useCapturedKeys } from "./hooks/useCapturedKeys";
import { CheckIcon, ChevronRightIcon } from "./icons";
import styles from "./Menu.module.css";
import { Popover, type PopoverProps } from "./Popover";
import popover from "./Popover.module.css";

export interface MenuItem {
  id: string;
  label: ReactNode;
  icon?: ReactNode;
  /** small text on the right, such as a count or a key */
  trailing?: ReactNode;
  /** marks the item as one of several options, and says whether it's the current one */
  selected?: boolean;
  disabled?: boolean;
  tone?: "default" | "accent" | "danger";
  separatorBefore?: boolean;
  testId?: string;
  onSelect?: () => void;
  /** opens beside the item, which then has no action of its own */
  submenu?: readonly MenuItem[];
}

export interface MenuProps extends Pick<PopoverProps, "anchorRect" | "align" | "onClose"> {
  items: readonly MenuItem[];
  ariaLabel: string;
  /** highlights the first item, so that Enter runs it */
  startsAtFirst?: boolean;
  /** highlights the current option, so that the arrow keys start there */
  startsAtSelected?: boolean;
}

/** The index of the enabled item to which a key moves the highlight, or -1. */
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

/** A list of actions or options beside the element that opened it. */
export function Menu({ items, ariaLabel, startsAtFirst, startsAtSelected, onClose, ...place }: MenuProps) {
  const [start] = useState(() => {
    if (startsAtSelected) return items.findIndex((item) => item.selected);
    return startsAtFirst ? reachedItem("Home", items, -1) : -1;
  });
  const [highlighted, setHighlighted] = useState(start);
  /** the highlighted item of the submenu; -1 while the keys control the main menu */
  const [inner, setInner] = useState(-1);
  const menuId = useId();
  const itemId = (index: number, innerIndex = -1) => `${menuId}-${index}-${innerIndex}`;
  const submenu = items[highlighted]?.submenu;
  const startId = itemId(start);
  useEffect(() => {
    if (startsAtSelected) document.getElementById(startId)?.scrollIntoView({ block: "center" });
  }, [startsAtSelected, startId]);

  const choose = (item: MenuItem | undefined) => {
    if (!item || item.disabled) return;
    if (item.submenu) return setInner(0);
    item.onSelect?.();
    onClose();
  };

  useCapturedKeys((event) => {
    const { key } = event;
    const isInside = submenu && inner >= 0;
    if (key === "Tab") return onClose();
    if (["ArrowDown", "ArrowUp", "Home", "End"].includes(key)) {
      const index = isInside ? reachedItem(key, submenu, inner) : reachedItem(key, items, highlighted);
      if (isInside) setInner(index);
      else setHighlighted(index);
      const reached = isInside ? itemId(highlighted, index) : itemId(index);
      document.getElementById(reached)?.scrollIntoView({ block: "nearest" });
    } else if (submenu && (key === "ArrowRight" || key === "ArrowLeft"))
      setInner(key === "ArrowRight" ? 0 : -1);
    else if (
      (key === "Enter" || key === " ") &&
      document.getElementById(menuId)?.contains(document.activeElement)
    ) {
      // These choose nothing: a held key may have opened the menu, and a key combination is a shortcut.
      const isHeld = event.repeat || event.ctrlKey || event.altKey || event.metaKey;
      if (!isHeld) choose(isInside ? submenu[inner] : items[highlighted]);
    } else return;
    event.preventDefault();
    event.stopPropagation();
  });

  const drawItems = (list: readonly MenuItem[], isInner: boolean) => {
    const hasIcons = list.some((item) => item.icon || item.selected !== undefined);
    return list.map((item, index) => (
      <button
        type="button"
        key={item.id}
        id={isInner ? itemId(highlighted, index) : itemId(index)}
        data-menu-item-id={item.id}
        data-testid={item.testId}
        tabIndex={-1}
        {...(item.selected === undefined
          ? { role: "menuitem" }
          : { role: "menuitemradio", "aria-checked": item.selected })}
        {...(item.submenu && { "aria-haspopup": "menu", "aria-expanded": index === highlighted })}
        aria-disabled={item.disabled}
        className={`${styles.item} ${item.tone ? styles[item.tone] : ""}`}
        data-highlighted={index === (isInner ? inner : highlighted) || undefined}
        data-separated={(item.separatorBefore && index > 0) || undefined}
        onPointerMove={() => {
          if (item.disabled) return;
          setInner(isInner ? index : -1);
          if (!isInner) setHighlighted(index);
        }}
        onClick={() => choose(item)}
      >
        {hasIcons && (
          <span className={styles.icon}>{item.selected ? <CheckIcon size={14} /> : item.icon}</span>
        )}
        <span className={styles.label}>{item.label}</span>
        {item.trailing && <span className={styles.trailing}>{item.trailing}</span>}
        {item.submenu && <ChevronRightIcon size={14} />}
      </button>
    ));
  };

  return (
    <Popover
      id={menuId}
      role="menu"
      aria-label={ariaLabel}
      aria-activedescendant={highlighted < 0 ? undefined : itemId(highlighted, inner)}
      className={styles.menu}
      onClose={onClose}
      {...place}
    >
      {drawItems(items, false)}
      {submenu && (
        <Submenu key={highlighted} besideId={itemId(highlighted)}>
          {drawItems(submenu, true)}
        </Submenu>
      )}
    </Popover>
  );
}

/** the submenu's distance from the window's edges, in px */
const MARGIN = 10;

function Submenu({ besideId, children }: { besideId: string; children: ReactNode }) {
  const surface = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState({ left: 0, top: 0 });
  useLayoutEffect(() => {
    const item = document.getElementById(besideId)?.getBoundingClientRect();
    const own = surface.current?.getBoundingClientRect();
    if (!item || !own) return;
    setPlace({
      left: item.right + own.width + MARGIN < innerWidth ? item.right : item.left - own.width,
      top: Math.max(MARGIN, Math.min(item.top - 5, innerHeight - own.height - MARGIN)),
    });
  }, [besideId]);
  return (
    <div
      ref={surface}
      role="menu"
      aria-labelledby={besideId}
      className={`${popover.surface} ${styles.menu}`}
      style={place}
    >
      {children}
    </div>
  );
}
