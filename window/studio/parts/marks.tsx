import { Spinner } from "../../kit";
import styles from "./parts.module.css";

export type RowStatus = "error" | "attention" | "generating" | "done";

export const StudioStatusDot = ({ status }: { status: RowStatus }) => (
  <span
    className={status === "generating" ? styles.ring : styles.dot}
    data-testid="studio-status-dot"
    data-status={status}
  >
    {status === "generating" && <Spinner size={11} />}
  </span>
);

export const ScheduledUnreadDot = ({ label }: { label: string }) => (
  <span
    role="img"
    aria-label={label}
    title={label}
    className={styles.dot}
    data-testid="studio-scheduled-unread-dot"
  />
);

const SLIDE_PX_PER_SECOND = 40;

/** A line that slides to its end on hover if it's too long. It's measured only then. */
export const SlidingLabel = ({ children }: { children: string }) => (
  <span
    className={styles.sliding}
    onPointerEnter={({ currentTarget: { style, scrollWidth, clientWidth } }) => {
      const overflow = scrollWidth - clientWidth;
      style.setProperty("--slide", `${-overflow}px`);
      style.setProperty("--slide-time", `${Math.max(0.6, overflow / SLIDE_PX_PER_SECOND)}s`);
    }}
  >
    <span>{children}</span>
  </span>
);

/** A path that is cut off at the start, so that its last folders are visible. */
export const PathLine = ({ path }: { path: string }) => (
  <span className={styles.path} title={path}>
    <bdi>{path}</bdi>
  </span>
);
