/*
 * Draws the separator of a split and turns drags and arrow keys into new ratios. Pointer down
 * records the ratio and the position, each move computes a ratio from that start, and the release
 * clears it. The result goes to the store through `resizePane` and returns in the props, so no
 * second copy of the current ratio is kept here.
 */
import { type KeyboardEvent, type PointerEvent, type RefObject, useRef, useState } from "react";
import { usePaneLayoutStore } from "../../core";
import { useTranslation } from "../../i18n";
import styles from "./FlatDivider.module.css";
import { rectStyle, type SplitDivider } from "./splitTreeLayout";

interface FlatDividerProps extends SplitDivider {
  /** the element in which all panes lie */
  containerRef: RefObject<HTMLElement | null>;
}

/**
 * Steps as a share of the split. All four arrows work for both directions of a divider.
 */
const KEY_STEPS: Record<string, number> = {
  ArrowLeft: -0.05,
  ArrowUp: -0.05,
  ArrowRight: 0.05,
  ArrowDown: 0.05,
};

/** The line between two panes. Dragging it resizes them. */
export function FlatDivider(props: FlatDividerProps) {
  const { splitId, direction, bounds, splitSize, ratio, containerRef } = props;
  const { t } = useTranslation();
  const resizePane = usePaneLayoutStore((panes) => panes.resizePane);
  const [isActive, setActive] = useState(false);
  /** the ratio and the pointer's position when the drag began */
  const start = useRef<{ ratio: number; at: number } | null>(null);
  const isVertical = direction === "vertical";
  const position = (event: PointerEvent) => (isVertical ? event.clientX : event.clientY);

  const release = () => {
    start.current = null;
    setActive(false);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a plain `<hr>` can't be moved
    <div
      role="separator"
      aria-label={t("chat:panes.resize")}
      aria-orientation={direction}
      aria-valuenow={Math.round(ratio * 100)}
      tabIndex={0}
      className={styles.divider}
      data-direction={direction}
      data-active={isActive || undefined}
      style={rectStyle(bounds)}
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        start.current = { ratio, at: position(event) };
        setActive(true);
      }}
      onPointerMove={(event) => {
        const area = containerRef.current;
        if (!start.current || !area) return;
        // The split may be nested, so its own size counts, not that of the area. With a share of
        // 0.5 and -4 px in an area of 1000 px it is 496 px, and a move of 124 px changes the ratio
        // by 0.25.
        const size = splitSize.pct * (isVertical ? area.clientWidth : area.clientHeight) + splitSize.px;
        // Measured from the start of the drag, not from the previous move, so no offset builds up
        // between pointer and divider if the store limits a ratio.
        const moved = position(event) - start.current.at;
        if (size > 0) resizePane(splitId, start.current.ratio + moved / size);
      }}
      onPointerUp={release}
      onPointerCancel={release}
      onKeyDown={(event: KeyboardEvent) => {
        const step = KEY_STEPS[event.key];
        // Other keys keep their default action, so Tab still leaves the divider.
        if (!step) return;
        event.preventDefault();
        resizePane(splitId, ratio + step);
      }}
    />
  );
}
