import { type ReactNode, useEffect, useLayoutEffect, useRef } from "react";
import { useTranslation } from "../../i18n";
import styles from "./Dropdown.module.css";
import { useDropdownKeys } from "./useDropdownKeys";

interface DropdownProps {
  label: string;
  /** the word "or" between the two keys that select, in the user's language */
  or: string;
  rowCount: number;
  selectedIndex: number;
  onSelectionChange(index: number): void;
  onSelect(index: number): void;
  onClose(): void;
  children: ReactNode;
}

/** A list above the editor. The focus stays in the text while the user chooses. */
export function Dropdown({ label, or, children, ...keys }: DropdownProps) {
  const { t } = useTranslation();
  const dropdown = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  useDropdownKeys(keys);
  // In a low pane, such as above an open terminal, the first rows would otherwise lie outside the pane.
  useLayoutEffect(() => {
    const box = dropdown.current;
    const pane = box?.closest("[data-pane-id]");
    if (!box || !pane) return;
    const room = box.getBoundingClientRect().bottom - pane.getBoundingClientRect().top;
    box.style.setProperty("--room", `${room}px`);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls to the highlighted row
  useEffect(() => {
    list.current
      ?.querySelector('[aria-selected="true"]')
      ?.scrollIntoView({ block: "nearest", behavior: "smooth" });
  }, [keys.selectedIndex]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keeps the caret in the text on a click
    <div ref={dropdown} className={styles.dropdown} onMouseDown={(event) => event.preventDefault()}>
      <div ref={list} role="listbox" aria-label={label} tabIndex={0} className={styles.list}>
        {children}
      </div>
      <footer className={styles.hints} aria-hidden="true">
        <span>
          <kbd>↑</kbd> <kbd>↓</kbd> {t("chat:mention.hintNavigate")}
        </span>
        <span>
          <kbd>Enter</kbd> {or} <kbd>Tab</kbd> {t("chat:mention.hintSelect")}
        </span>
        <span>
          <kbd>Esc</kbd> {t("chat:mention.hintClose")}
        </span>
      </footer>
    </div>
  );
}

interface DropdownRowProps {
  index: number;
  selectedIndex: number;
  onSelectionChange(index: number): void;
  onSelect(index: number): void;
  /** the total number of rows, if the list draws only some of them */
  rowCount?: number;
  title: ReactNode;
  /** the second line */
  detail?: ReactNode;
}

export const DropdownRow = ({
  index,
  selectedIndex,
  onSelectionChange,
  onSelect,
  rowCount,
  title,
  detail,
}: DropdownRowProps) => (
  // biome-ignore lint/a11y/useKeyWithClickEvents: the dropdown handles the keys
  // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the editor
  <div
    role="option"
    id={`composer-option-${index}`}
    aria-selected={index === selectedIndex}
    aria-setsize={rowCount}
    aria-posinset={rowCount && index + 1}
    className={styles.row}
    onMouseMove={() => index !== selectedIndex && onSelectionChange(index)}
    onClick={() => onSelect(index)}
  >
    <div className={styles.title}>{title}</div>
    {detail && <div className={styles.detail}>{detail}</div>}
  </div>
);

interface BadgeProps {
  children: ReactNode;
  colour?: string;
  title?: string;
}

export const Badge = ({ children, colour, title, ...props }: BadgeProps & { "aria-label"?: string }) => (
  <span className={styles.badge} style={{ color: colour }} title={title} {...props}>
    {children}
  </span>
);
