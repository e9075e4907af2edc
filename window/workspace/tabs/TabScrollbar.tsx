import styles from "./TabHeader.module.css";
import type { useTabStripScroll } from "./useTabStripScroll";

/** A thin scrollbar below the tabs, visible while the pointer is over them. */
export function TabScrollbar({ scroll }: { scroll: ReturnType<typeof useTabStripScroll> }) {
  return (
    <div
      aria-hidden="true"
      className={styles.scrollbar}
      data-dragging={scroll.isDragging || undefined}
      onClick={scroll.handleScrollbarClick}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only for the pointer, like the whole scrollbar */}
      <div
        className={styles.thumb}
        style={{ width: scroll.scrollbarWidth, left: scroll.scrollbarLeft }}
        onMouseDown={scroll.handleThumbMouseDown}
      />
    </div>
  );
}
