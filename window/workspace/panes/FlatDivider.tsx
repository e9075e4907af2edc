import { type KeyboardEvent, type PointerEvent, type RefObject, useRef, useState } from "react";
import { clampPaneRatio, usePaneLayoutStore } from "../../core";
import { useTranslation } from "../../i18n";
import styles from "./FlatDivider.module.css";
import { rectStyle, type SplitDivider } from "./splitTreeLayout";

interface FlatDividerProps extends SplitDivider {
  /** the element in which all panes lie */
  containerRef: RefObject<HTMLElement | null>;
}

const KEY_STEPS: Record<string, number> = {
  ArrowLeft: -0.05,
  ArrowUp: -0.05,
  ArrowRight: 0.05,
  ArrowDown: 0.05,
};

/** The line between two panes. Dragging it resizes them. */
export function FlatDivider({ splitId, direction, bounds, ratio, containerRef }: FlatDividerProps) {
  const { t } = useTranslation();
  const resizePane = usePaneLayoutStore((panes) => panes.resizePane);
  const [isActive, setActive] = useState(false);
  /** the latest ratio and pointer position of a drag, since several moves can arrive between two renders */
  const running = useRef<{ ratio: number; at: number } | null>(null);
  const isVertical = direction === "vertical";
  const position = (event: PointerEvent) => (isVertical ? event.clientX : event.clientY);

  const release = () => {
    running.current = null;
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
        running.current = { ratio, at: position(event) };
        setActive(true);
      }}
      onPointerMove={(event) => {
        const area = containerRef.current;
        const size = (isVertical ? area?.clientWidth : area?.clientHeight) ?? 0;
        if (!running.current || size === 0) return;
        const moved = (position(event) - running.current.at) / size;
        running.current = { ratio: clampPaneRatio(running.current.ratio + moved), at: position(event) };
        resizePane(splitId, running.current.ratio);
      }}
      onPointerUp={release}
      onPointerCancel={release}
      onKeyDown={(event: KeyboardEvent) => {
        const step = KEY_STEPS[event.key];
        if (!step) return;
        event.preventDefault();
        resizePane(splitId, ratio + step);
      }}
    />
  );
}
