/*
 * A button shows the chosen option and stores its own screen rectangle when clicked, which mounts
 * a popover placed at that rectangle. The popover filters the options by the typed text and moves
 * one highlighted row by keys or mouse, while the focus stays in the search field or on the list.
 * Choosing a row hands its value to the caller and then closes the popover. The caller owns the
 * value; the search text and the highlight live in the popover, so each opening starts afresh.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import { useTranslation } from "../../i18n";
import {
  Badge,
  CheckIcon,
  ChevronDownIcon,
  type Icon,
  isCommitEnterKey,
  Muted,
  Popover,
  TextInput,
} from "../../kit";
import { Cut } from "../parts/parts";
import styles from "./SearchableSelect.module.css";

export interface SearchableSelectOption<Value extends string = string> {
  /**
   * Must be unique within the options: it finds the chosen option and is the React key of its row.
   */
  value: Value;
  label: string;
  /** shown at the right of the row; the search includes it */
  hint?: string;
  icon?: Icon;
  badge?: string;
  badgeTone?: "accent" | "error";
}

/**
 * Serves as the virtualizer's estimate and as the inline height of a row. Rows aren't measured
 * afterwards, so both must agree, or rows would overlap or leave gaps.
 */
const ROW_PX = 28;
/** the width of a row's icon and badge, in characters */
const MARKS_WIDTH = 10;

interface SearchableSelectProps<Value extends string> {
  value: Value;
  onChange(value: Value): void;
  options: readonly SearchableSelectOption<Value>[];
  ariaLabel: string;
  placeholder?: string;
  searchPlaceholder?: string;
  emptyText?: string;
  disabled?: boolean;
  searchable?: boolean;
  maxWidth?: number;
  /** the icon for options without their own */
  icon?: Icon;
}

/** A select for many options, with a search and full keyboard control. */
export function SearchableSelect<Value extends string>(props: SearchableSelectProps<Value>) {
  const { t } = useTranslation();
  const {
    value,
    options,
    ariaLabel,
    placeholder = t("routines:select.placeholder"),
    disabled,
    maxWidth = 320,
  } = props;
  // Null while the panel is closed. The rectangle is taken at the click and isn't updated while
  // the panel is open.
  const [anchor, setAnchor] = useState<DOMRect | null>(null);
  // Stays undefined if no option has the value. The button then shows the placeholder and is
  // marked with `data-empty`.
  const chosen = options.find((option) => option.value === value);
  const Mark = chosen?.icon ?? props.icon;
  return (
    <>
      <button
        type="button"
        className={styles.button}
        style={{ maxWidth }}
        aria-haspopup="listbox"
        aria-expanded={anchor !== null}
        aria-label={`${ariaLabel}: ${chosen?.label ?? placeholder}`}
        title={chosen?.hint ? `${chosen.label} · ${chosen.hint}` : chosen?.label}
        data-empty={chosen ? undefined : true}
        disabled={disabled}
        onClick={(event) => setAnchor(event.currentTarget.getBoundingClientRect())}
        onKeyDown={(event) => {
          if (event.key !== "ArrowDown") return;
          // Keeps the arrow key from also scrolling the page. Enter and Space need no code here,
          // because a native button turns them into clicks.
          event.preventDefault();
          event.currentTarget.click();
        }}
      >
        {Mark && <Mark size={14} />}
        <Cut>{chosen?.label ?? placeholder}</Cut>
        <ChevronDownIcon size={14} className={styles.chevron} />
      </button>
      {anchor && <Panel {...props} anchor={anchor} onClose={() => setAnchor(null)} />}
    </>
  );
}

type PanelProps<Value extends string> = SearchableSelectProps<Value> & { anchor: DOMRect; onClose(): void };

function Panel<Value extends string>({
  value,
  options,
  anchor,
  onChange,
  onClose,
  ...props
}: PanelProps<Value>) {
  const { t } = useTranslation();
  const { ariaLabel, searchable = true, searchPlaceholder = t("routines:select.searchPlaceholder") } = props;
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const [search, setSearch] = useState("");
  // An index into `shown`, not into `options`. Both are the same at the start, because the search
  // is still empty. If the value isn't found, -1 becomes 0.
  const [active, setActive] = useState(() =>
    Math.max(
      0,
      options.findIndex((option) => option.value === value),
    ),
  );
  const query = search.trim().toLowerCase();
  // Label and hint are tested separately, so a search text that spans the end of one and the start
  // of the other finds nothing. An empty query matches every option.
  const shown = options.filter(({ label, hint = "" }) =>
    [label, hint].some((text) => text.toLowerCase().includes(query)),
  );
  // Undefined when nothing matches, so that `aria-activedescendant` doesn't name a row that
  // doesn't exist.
  const activeId = shown[active] && `${id}-opt-${active}`;

  // Without a search field the list itself takes the focus, which its `tabIndex` of -1 permits.
  // One of them needs it, so that key presses bubble up to the popover's handler.
  useEffect(() => (field.current ?? list.current)?.focus({ preventScroll: true }), []);
  // Renders only the rows in view, because some repositories have thousands of branches.
  const rows = useVirtualizer({
    count: shown.length,
    getScrollElement: () => list.current,
    estimateSize: () => ROW_PX,
    overscan: 8,
  });
  // A row far from the visible part isn't in the DOM, so scrolling to the highlight also makes the
  // element exist that `activeId` refers to.
  useEffect(() => rows.scrollToIndex(active), [rows, active]);
  // Measured over all options rather than the shown ones, so that the panel keeps its width while
  // the search narrows the list. A longest label of 12 characters with a hint of 20 gives 32, plus
  // the marks 42ch.
  const widest = Math.max(...options.map(({ label, hint = "" }) => label.length + hint.length));

  function choose(option: SearchableSelectOption<Value> | undefined) {
    // Happens when Enter is pressed while no row matches: the panel stays open and the value is
    // kept.
    if (!option) return;
    onChange(option.value);
    onClose();
  }

  function handleKey(event: KeyboardEvent) {
    const last = shown.length - 1;
    const target = { ArrowDown: active + 1, ArrowUp: active - 1, Home: 0, End: last }[event.key];
    // Returns before `preventDefault`, so that Tab still does its usual work.
    if (event.key === "Tab") return onClose();
    // Stops at both ends instead of wrapping: with 5 rows, ArrowDown on index 4 asks for 5 and
    // stays at 4. With no rows `last` is -1, and the outer `Math.max` still gives 0.
    if (target !== undefined) setActive(Math.max(0, Math.min(last, target)));
    else if (isCommitEnterKey(event)) choose(shown[active]);
    else return;
    // Other keys have returned by now, so typing in the search field works as usual.
    event.preventDefault();
  }

  return (
    <Popover
      anchorRect={anchor}
      align="start"
      onClose={onClose}
      className={styles.panel}
      onKeyDown={handleKey}
    >
      {searchable && (
        <TextInput
          ref={field}
          role="combobox"
          aria-expanded
          aria-autocomplete="list"
          aria-controls={`${id}-listbox`}
          aria-activedescendant={activeId}
          aria-label={searchPlaceholder}
          placeholder={searchPlaceholder}
          value={search}
          onChange={(event) => {
            setSearch(event.target.value);
            // The old index could lie beyond the end of the shorter list.
            setActive(0);
          }}
        />
      )}
      <div
        ref={list}
        id={`${id}-listbox`}
        role="listbox"
        tabIndex={-1}
        aria-label={ariaLabel}
        aria-activedescendant={activeId}
        className={styles.list}
        style={{ minWidth: anchor.width, width: `${widest + MARKS_WIDTH}ch` }}
        onMouseDown={(event) => event.preventDefault()}
      >
        <div className={styles.rows} style={{ height: rows.getTotalSize() }}>
          {rows.getVirtualItems().map(({ index, start }) => {
            const option = shown[index];
            return (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the panel takes the keys for all of its rows
              <div
                key={option.value}
                id={`${id}-opt-${index}`}
                role="option"
                tabIndex={-1}
                aria-selected={option.value === value}
                aria-setsize={shown.length}
                aria-posinset={index + 1}
                data-active={index === active || undefined}
                className={styles.option}
                style={{ top: start, height: ROW_PX }}
                onMouseMove={() => setActive(index)}
                onClick={() => choose(option)}
              >
                <CheckIcon size={14} className={styles.check} />
                {option.icon && <option.icon size={14} />}
                <Cut>{option.label}</Cut>
                {option.hint && <span className={styles.hint}>{option.hint}</span>}
                {option.badge && <Badge tone={option.badgeTone ?? "accent"}>{option.badge}</Badge>}
              </div>
            );
          })}
        </div>
      </div>
      {shown.length === 0 && (
        <Muted className={styles.empty}>{props.emptyText ?? t("routines:select.emptyText")}</Muted>
      )}
    </Popover>
  );
}
