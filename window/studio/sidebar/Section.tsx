/*
 * Draws a sidebar section with a heading button that folds it. The section keeps no state of its
 * own: onToggle receives the wanted value, and the caller must pass it back as isOpen for anything
 * to change.
 */
import type { ReactNode } from "react";
import { ChevronRightIcon, IconButton, PlusIcon } from "../../kit";
import styles from "./sidebar.module.css";

interface SectionProps {
  title: string;
  /**
   * Shown in the heading, and also decides the body: at 0 the empty text replaces the children,
   * even if some are passed.
   */
  count: number;
  /** the text shown while the section is empty */
  empty: string;
  isOpen: boolean;
  onToggle(isOpen: boolean): void;
  mark?: ReactNode;
  /**
   * Adds a plus button beside the toggle, not inside it, so a click there doesn't fold the
   * section.
   */
  add?: { label: string; onClick(): void };
  children: ReactNode;
}

export const Section = ({ title, count, empty, isOpen, onToggle, mark, add, children }: SectionProps) => (
  <section className={styles.section} aria-label={title}>
    <div className={styles.sectionHead}>
      <button
        type="button"
        className={styles.toggle}
        aria-expanded={isOpen}
        onClick={() => onToggle(!isOpen)}
      >
        {title} <span>{count}</span>
        <ChevronRightIcon size={12} />
        {mark}
      </button>
      {add && <IconButton icon={PlusIcon} iconSize={14} {...add} />}
    </div>
    {isOpen && (count === 0 ? <p className={styles.hint}>{empty}</p> : children)}
  </section>
);
