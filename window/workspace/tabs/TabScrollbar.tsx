import styles from "./TabHeader.module.css";
import type { useTabStripScroll } from "./useTabStripScroll";

/** A thin bar below the tabs, shown while the pointer is over them. */
export function TabScrollbar({ scroll }: { scroll: ReturnType<typeof useTabStripScroll> }) {
  return (
    <div
      aria-hidden="true"
      className={styles.scrollbar}
      data-dragging={scroll.isDragging || undefined}
      onClick={scroll.handleScrollbarClick}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: for the pointer only, as all of the bar */}
      <div
        className={styles.thumb}
        style={{ width: scroll.scrollbarWidth, left: scroll.scrollbarLeft }}
        onMouseDown={scroll.handleThumbMouseDown}
      />
    </div>
  );
}
