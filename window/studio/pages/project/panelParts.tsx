/*
 * The frame shared by the panels of a project's page, and the button that lengthens or shortens
 * their lists. Neither part holds state: the limit belongs to the caller, which cuts its list to
 * it.
 */
import type { ReactNode } from "react";
import { useTranslation } from "../../../i18n";
import { IconButton, PlusIcon } from "../../../kit";
import page from "../pages.module.css";
import styles from "./project.module.css";

interface PanelProps {
  title: string;
  /** beside the title, while there is nothing to show */
  note?: string | false;
  /**
   * Without this the panel has no plus button. Its fields are passed on to the button as they are.
   */
  add?: { label: string; onClick(): void };
  children: ReactNode;
}

export const Panel = ({ title, note, add, children }: PanelProps) => (
  <section className={styles.panel}>
    <div className={page.row}>
      <h2 className={page.grow}>{title}</h2>
      {note && <span className={page.note}>{note}</span>}
      {add && <IconButton icon={PlusIcon} iconSize={14} {...add} />}
    </div>
    {children}
  </section>
);

/** How many rows one click adds at most, so that they appear at once. */
const MOST_MORE = 50;

interface ShowMoreProps {
  count: number;
  step: number;
  /**
   * How many rows the caller shows now. It may exceed count.
   */
  limit: number;
  setLimit(limit: number): void;
}

export function ShowMore({ count, step, limit, setLimit }: ShowMoreProps) {
  const { t } = useTranslation();
  // With 120 rows and a limit of 12, clicks lead to 62, 112 and 120. Then nothing is left, and the
  // next click goes back to step. If the list has shrunk below the limit, this is negative and
  // also offers "show less".
  const more = Math.min(count - limit, MOST_MORE);
  return (
    count > step && (
      <button
        type="button"
        className={`${page.link} ${styles.showMore}`}
        onClick={() => setLimit(more > 0 ? limit + more : step)}
      >
        {more > 0
          ? t("common:studio.sidebar.showMore", { count: more })
          : t("common:studio.project.showLess")}
      </button>
    )
  );
}
