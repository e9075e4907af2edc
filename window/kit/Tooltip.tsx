import { type CSSProperties, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { designTokens } from "./designTokens";
import styles from "./Tooltip.module.css";

type Direction = "top" | "bottom" | "left" | "right";
type Alignment = "start" | "center" | "end";

export interface TooltipProps {
  children: ReactNode;
  content?: ReactNode;
  /** the side on which the tooltip opens */
  direction?: Direction;
  /** the position along that side */
  alignment?: Alignment;
  /** names of keys, shown before the content */
  keyShortcuts?: readonly string[];
  /** how long the pointer has to hover, in ms */
  delay?: number;
  disabled?: boolean;
  /** shows the tooltip without hovering */
  forceOpen?: boolean;
  styles?: CSSProperties;
  wrapperStyles?: CSSProperties;
}

const GAP = 4;
const WINDOW_MARGIN = 4;
const share = { start: 0, center: 0.5, end: 1 };

const anchorPoint = (rect: DOMRect, direction: Direction, alignment: Alignment) =>
  direction === "top" || direction === "bottom"
    ? {
        x: rect.left + rect.width * share[alignment],
        y: direction === "top" ? rect.top - GAP : rect.bottom + GAP,
      }
    : {
        x: direction === "left" ? rect.left - GAP : rect.right + GAP,
        y: rect.top + rect.height * share[alignment],
      };

/** How far the tooltip is moved back from the anchor point, as a share of its own size. */
const boxShift = (direction: Direction, alignment: Alignment) => {
  const along = `${-100 * share[alignment]}%`;
  const away = direction === "top" || direction === "left" ? "-100%" : "0";
  return direction === "top" || direction === "bottom"
    ? `translate(${along}, ${away})`
    : `translate(${away}, ${along})`;
};

const overshoot = (from: number, to: number, end: number) =>
  Math.max(WINDOW_MARGIN - from, 0) || Math.min(end - WINDOW_MARGIN - to, 0);

export function Tooltip({
  children,
  content,
  direction = "right",
  alignment = "center",
  keyShortcuts = [],
  delay = designTokens.transitions.ttpDelay.sm,
  disabled = false,
  forceOpen = false,
  styles: boxStyles,
  wrapperStyles,
}: TooltipProps) {
  const anchor = useRef<HTMLSpanElement>(null);
  const box = useRef<HTMLDivElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [isHovered, setHovered] = useState(false);
  const [isTabbedTo, setTabbedTo] = useState(false);
  const [point, setPoint] = useState<{ x: number; y: number } | null>(null);
  const isVisible = isHovered || forceOpen || (isTabbedTo && !disabled);

  const close = () => {
    clearTimeout(timer.current);
    setHovered(false);
    setTabbedTo(false);
  };

  useEffect(() => {
    if (!disabled) return () => clearTimeout(timer.current);
    clearTimeout(timer.current);
    setHovered(false);
  }, [disabled]);

  // The browser sends no leave event when the element moves away or is covered while the pointer rests.
  useEffect(() => {
    if (!isHovered || forceOpen) return;
    const check = setInterval(() => {
      if (![anchor, box].some(({ current }) => current?.matches(":hover"))) setHovered(false);
    }, 100);
    return () => clearInterval(check);
  }, [isHovered, forceOpen]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the tooltip stays where it opened
  useLayoutEffect(() => {
    setPoint(
      isVisible && anchor.current
        ? anchorPoint(anchor.current.getBoundingClientRect(), direction, alignment)
        : null,
    );
  }, [isVisible]);

  useLayoutEffect(() => {
    if (!point || !box.current) return;
    const rect = box.current.getBoundingClientRect();
    const x = overshoot(rect.left, rect.right, window.innerWidth);
    const y = overshoot(rect.top, rect.bottom, window.innerHeight);
    box.current.style.translate = `${x}px ${y}px`;
  }, [point]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only watches the control inside
    <span
      ref={anchor}
      className={styles.anchor}
      style={wrapperStyles}
      onPointerEnter={() => {
        if (disabled) return;
        clearTimeout(timer.current);
        timer.current = setTimeout(() => setHovered(true), delay);
      }}
      onPointerLeave={close}
      // A click closes the tooltip, which would cover what the click opens.
      onPointerDown={close}
      // Only after Tab: when a menu closes, the user already knows the control that gets the focus back.
      onKeyUp={({ key, target, currentTarget }) => {
        if (key === "Tab" && currentTarget.contains(target as Node)) setTabbedTo(true);
      }}
      onKeyDownCapture={() => setTabbedTo(false)}
      onBlur={() => setTabbedTo(false)}
    >
      {children}
      {point &&
        createPortal(
          <div
            ref={box}
            role="tooltip"
            className={styles.box}
            style={{ left: point.x, top: point.y, transform: boxShift(direction, alignment), ...boxStyles }}
          >
            {keyShortcuts.length > 0 && (
              <span className={styles.keys}>
                {keyShortcuts.map((key, index) => (
                  <span key={key}>
                    <kbd className={styles.key}>{key}</kbd>
                    {index < keyShortcuts.length - 1 && "+"}
                  </span>
                ))}
              </span>
            )}
            {content}
          </div>,
          document.body,
        )}
    </span>
  );
}
