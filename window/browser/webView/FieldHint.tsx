/*
 * Draws a box next to a field's rectangle, in one of two forms chosen by the event's type. A
 * complaint is an alert that asks to be closed after a while; suggestions are a list that reports
 * the index of the clicked option. Both are rendered into document.body, and the caller removes
 * them through its callbacks.
 */
import { type MouseEvent, useEffect, useRef } from "react";
import { createPortal } from "react-dom";
import type { WebViewEvent } from "../../../contract";
import { useTranslation } from "../../i18n";
import { WarningIcon } from "../../kit";
import styles from "./FieldHint.module.css";

export type FieldHintEvent = Extract<WebViewEvent, { type: "complaint" | "suggestions" }>;

interface FieldHintProps {
  event: FieldHintEvent;
  /** the field's position on the screen */
  anchorRect: DOMRect;
  onPick: (index: number) => void;
  onClose: () => void;
}

const GAP_PX = 4;
const HIGHEST_PX = 240;
const COMPLAINT_MS = 6000;

/** Shows a field's suggestions or validation message. The focus stays in the page. */
export function FieldHint({ event, anchorRect, onPick, onClose }: FieldHintProps) {
  const { t } = useTranslation();
  const activeOption = useRef<HTMLButtonElement>(null);
  const isComplaint = event.type === "complaint";
  // Has no dependency list, so the active option is scrolled into view after every render, also
  // when only the active index has changed.
  useEffect(() => {
    activeOption.current?.scrollIntoView({ block: "nearest" });
  });
  // A new onClose function restarts the 6 seconds, so the caller should pass a stable one.
  useEffect(() => {
    if (!isComplaint) return;
    const timer = setTimeout(onClose, COMPLAINT_MS);
    return () => clearTimeout(timer);
  }, [isComplaint, onClose]);

  const { left, top, bottom, width } = anchorRect;
  // Goes above only if the space below is short and there's more above. In an 800 px window, a
  // field from 700 to 720 gets its hint above, with bottom at 104.
  const isAbove = bottom + HIGHEST_PX > innerHeight && top > innerHeight - bottom;
  const place = {
    left: Math.max(0, left),
    minWidth: isComplaint ? undefined : width,
    ...(isAbove ? { bottom: innerHeight - top + GAP_PX } : { top: bottom + GAP_PX }),
  };
  // Pressing the mouse would move the focus to the button. The click still fires, so onPick runs.
  const keepFocus = (press: MouseEvent) => press.preventDefault();
  if (isComplaint)
    return createPortal(
      <div role="alert" className={styles.hint} style={place}>
        <WarningIcon size={14} />
        {event.message}
      </div>,
      document.body,
    );
  return createPortal(
    <div
      role="listbox"
      tabIndex={-1}
      aria-label={t("common:webView.options")}
      className={styles.list}
      style={place}
    >
      {event.options.map(({ value, label }, index) => (
        <button
          key={value}
          ref={index === event.active ? activeOption : undefined}
          type="button"
          role="option"
          tabIndex={-1}
          aria-selected={index === event.active}
          onMouseDown={keepFocus}
          onClick={() => onPick(index)}
        >
          {value}
          {label && <small>{label}</small>}
        </button>
      ))}
    </div>,
    document.body,
  );
}
