import { type CSSProperties, type KeyboardEvent, type ReactNode, useRef } from "react";
import { useTranslation } from "../../i18n";
import styles from "./splitPanes.module.css";
import { useDividerDrag } from "./useDividerDrag";

interface ResizableSplitPaneProps {
  left: ReactNode;
  right: ReactNode;
  /** in px; also the width at which a collapsed pane opens again */
  leftWidth: number;
  setLeftWidth: (width: number) => void;
  isCollapsed: boolean;
  setIsCollapsed: (isCollapsed: boolean) => void;
  /** called on a click on the divider */
  handleCollapse: () => void;
  minLeftWidth?: number;
  maxLeftWidth?: number;
  /** slides the left pane out of view without changing its width */
  leftOffscreen?: boolean;
  /** the background colour of the left pane, which the divider uses too */
  leftGround?: string;
  /** called instead of collapsing the pane by dragging */
  onDragCollapse?: () => void;
}

/** The pane collapses when it's dragged this far below its minimum width. */
const COLLAPSE_BELOW_MIN_PX = 90;
const KEY_STEP_PX = 20;

/** Two panes side by side. The parent only gets the width at the end of a drag. */
export function ResizableSplitPane({
  left,
  right,
  leftWidth,
  setLeftWidth,
  isCollapsed,
  setIsCollapsed,
  handleCollapse,
  minLeftWidth = 220,
  maxLeftWidth = 800,
  leftOffscreen = false,
  leftGround = "var(--vantre-unifiedUi-background)",
  onDragCollapse,
}: ResizableSplitPaneProps) {
  const { t } = useTranslation();
  const clamp = (width: number) => Math.min(maxLeftWidth, Math.max(minLeftWidth, width));
  /** the last width during a drag at which the pane was open */
  const openWidth = useRef(leftWidth);
  const drag = useDividerDrag({
    axis: "x",
    sizeAt: (distance) => {
      if (drag.size === undefined) openWidth.current = leftWidth;
      const wanted = (isCollapsed ? 0 : leftWidth) + distance;
      const isOpen = drag.size === undefined ? !isCollapsed : drag.size > 0;
      if (wanted > minLeftWidth - (isOpen ? COLLAPSE_BELOW_MIN_PX : 0)) {
        openWidth.current = clamp(wanted);
        return openWidth.current;
      }
      if (!isOpen || !onDragCollapse) return 0;
      onDragCollapse();
      return null;
    },
    onRelease: (width) => {
      setLeftWidth(openWidth.current);
      if (isCollapsed !== (width === 0)) setIsCollapsed(width === 0);
    },
    onClick: handleCollapse,
  });
  const width = drag.size ?? (isCollapsed ? 0 : leftWidth);
  const leftPane = useRef<HTMLDivElement>(null);
  /** In a narrow window, the left pane covers the right one. A click on the right pane closes the left one. */
  const uncover = () => {
    const isOnTop = leftPane.current && getComputedStyle(leftPane.current).position === "absolute";
    if (isOnTop && width > 0 && !leftOffscreen) setIsCollapsed(true);
  };

  const resizeByKey = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -KEY_STEP_PX, ArrowRight: KEY_STEP_PX }[event.key];
    if (step && !isCollapsed) setLeftWidth(clamp(leftWidth + step));
    else if (event.key === "Enter") handleCollapse();
    else return;
    event.preventDefault();
  };

  return (
    <div
      className={`side-wrapper ${styles.row}`}
      data-dragging={drag.size !== undefined || undefined}
      data-offscreen={leftOffscreen || undefined}
      style={
        {
          "--size": `${width}px`,
          "--min-size": width > 0 ? `${minLeftWidth}px` : "0px",
          "--ground": leftGround,
        } as CSSProperties
      }
    >
      <div
        ref={leftPane}
        className={styles.left}
        data-testid="resizable-split-left-pane"
        inert={width === 0 || leftOffscreen}
      >
        {left}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a plain `<hr>` can't be moved */}
      <div
        role="separator"
        aria-label={t("chat:panes.resize")}
        aria-orientation="vertical"
        aria-valuenow={width}
        tabIndex={0}
        className={`${styles.verticalDivider} ${drag.size === undefined ? "" : "active"}`}
        data-testid="resizable-split-divider"
        onKeyDown={resizeByKey}
        {...drag.handlers}
      />
      <div className={styles.right} onPointerDown={uncover}>
        {right}
      </div>
    </div>
  );
}
