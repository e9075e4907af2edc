import { type CSSProperties, type KeyboardEvent, type ReactNode, useRef } from "react";
import { useTranslation } from "../../i18n";
import { useShortcut } from "../../keyboard";
import styles from "./splitPanes.module.css";
import { useDividerDrag } from "./useDividerDrag";

interface ResizableVerticalSplitPaneProps {
  top: ReactNode;
  bottom?: ReactNode;
  /** in px; also the height at which a collapsed pane opens again */
  bottomHeight: number;
  setBottomHeight: (height: number) => void;
  isCollapsed: boolean;
  setIsCollapsed: (isCollapsed: boolean) => void;
  /** called on a click on the divider, and by the shortcut */
  handleCollapse: () => void;
  minBottomHeight?: number;
  maxBottomHeight?: number;
  /** the minimum height at which the pane opens again after it was closed by dragging */
  defaultExpandedHeight?: number;
  minTopHeight?: number;
  enableKeyboardShortcut?: boolean;
  /** hides a collapsed pane completely, including its header */
  hideWhenCollapsed?: boolean;
}

/** The height of a collapsed pane, which still shows its header. */
const COLLAPSED_STRIP_HEIGHT = 34;
const SMALLEST_OPEN_HEIGHT = 42;
const KEY_STEP_PX = 20;

/** Two panes, one above the other. The parent only gets the height at the end of a drag. */
export function ResizableVerticalSplitPane({
  top,
  bottom,
  bottomHeight,
  setBottomHeight,
  isCollapsed,
  setIsCollapsed,
  handleCollapse,
  minBottomHeight = 150,
  maxBottomHeight = 800,
  defaultExpandedHeight = 0,
  minTopHeight = 250,
  enableKeyboardShortcut = true,
  hideWhenCollapsed = false,
}: ResizableVerticalSplitPaneProps) {
  const { t } = useTranslation();
  const container = useRef<HTMLDivElement>(null);
  const min = Math.max(SMALLEST_OPEN_HEIGHT, minBottomHeight);
  const clamp = (height: number, least: number) => {
    const room = (container.current?.clientHeight ?? Number.POSITIVE_INFINITY) - minTopHeight;
    return Math.max(least, Math.min(height, maxBottomHeight, room));
  };
  const heightAt = (distance: number) => {
    const wanted = (isCollapsed ? COLLAPSED_STRIP_HEIGHT : bottomHeight) - distance;
    if (isCollapsed) return wanted > COLLAPSED_STRIP_HEIGHT ? clamp(wanted, min) : COLLAPSED_STRIP_HEIGHT;
    return clamp(wanted, COLLAPSED_STRIP_HEIGHT);
  };
  /** the last height during a drag at which the pane was open */
  const openHeight = useRef(bottomHeight);
  const drag = useDividerDrag({
    axis: "y",
    sizeAt: (distance) => {
      if (drag.size === undefined) openHeight.current = bottomHeight;
      const height = heightAt(distance);
      if (height >= min) openHeight.current = height;
      return height;
    },
    onRelease: (height) => {
      const isClosed = height <= COLLAPSED_STRIP_HEIGHT;
      setBottomHeight(Math.max(min, isClosed ? Math.max(defaultExpandedHeight, openHeight.current) : height));
      if (isCollapsed !== isClosed) setIsCollapsed(isClosed);
    },
    onClick: handleCollapse,
  });
  useShortcut("collapseTerminal", enableKeyboardShortcut && bottom !== undefined && handleCollapse);

  const resizeByKey = (event: KeyboardEvent) => {
    const step = { ArrowUp: KEY_STEP_PX, ArrowDown: -KEY_STEP_PX }[event.key];
    if (step && !isCollapsed) setBottomHeight(clamp(bottomHeight + step, min));
    else if (event.key === "Enter") handleCollapse();
    else return;
    event.preventDefault();
  };

  const isHidden = bottom === undefined || (hideWhenCollapsed && isCollapsed && drag.size === undefined);
  const height = drag.size ?? (isCollapsed ? COLLAPSED_STRIP_HEIGHT : bottomHeight);
  return (
    <div
      ref={container}
      className={styles.column}
      data-dragging={drag.size !== undefined || undefined}
      style={
        {
          "--size": `${height}px`,
          "--min-size": `${drag.size === undefined && !isCollapsed ? min : COLLAPSED_STRIP_HEIGHT}px`,
          "--min-top": `${minTopHeight}px`,
        } as CSSProperties
      }
    >
      <div className={styles.top} data-testid="resizable-vertical-split-top-pane">
        {top}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a plain `<hr>` can't be moved */}
      <div
        role="separator"
        aria-label={t("chat:panes.resize")}
        aria-orientation="horizontal"
        aria-valuenow={height}
        tabIndex={0}
        hidden={isHidden}
        className={`${styles.horizontalDivider} ${drag.size === undefined ? "" : "active"}`}
        data-testid="resizable-vertical-split-divider"
        onKeyDown={resizeByKey}
        {...drag.handlers}
      />
      <div className={styles.bottom} hidden={isHidden} data-testid="resizable-vertical-split-bottom-pane">
        {bottom}
      </div>
    </div>
  );
}
