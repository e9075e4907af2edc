import type { ReactNode } from "react";
import { useTranslation } from "../../../i18n";
import { IconButton, PlusIcon } from "../../../kit";
import page from "../pages.module.css";
import styles from "./project.module.css";

interface PanelProps {
  title: string;
  /** beside the title, while there is nothing to show */
  note?: string | false;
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

interface ShowMoreProps {
  count: number;
  step: number;
  limit: number;
  setLimit(limit: number): void;
}

export function ShowMore({ count, step, limit, setLimit }: ShowMoreProps) {
  const { t } = useTranslation();
  const rest = count - limit;
  return (
    count > step && (
      <button
        type="button"
        className={`${page.link} ${styles.showMore}`}
        onClick={() => setLimit(rest > 0 ? limit + step : step)}
      >
        {rest > 0
          ? t("common:studio.sidebar.showMore", { count: rest })
          : t("common:studio.project.showLess")}
      </button>
    )
  );
}
