import { useTranslation } from "../../i18n";
import { Spinner } from "../../kit";
import { unseenFailures, useRoutineUnreadStore } from "../../routines";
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

interface ScheduledUnreadDotProps {
  /** the ids of the routines with new runs; without any, there is no dot */
  unread: string[];
  label: string;
}

export function ScheduledUnreadDot({ unread, label }: ScheduledUnreadDotProps) {
  const { t } = useTranslation();
  const count = useRoutineUnreadStore(
    (state) => unseenFailures(state).filter((id) => unread.includes(id)).length,
  );
  if (unread.length === 0) return null;
  const text = count > 0 ? t("routines:detail.failingBanner.title", { count }) : label;
  return (
    <span
      role="img"
      aria-label={text}
      title={text}
      className={styles.dot}
      data-status={count > 0 ? "error" : undefined}
      data-testid="studio-scheduled-unread-dot"
    />
  );
}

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
