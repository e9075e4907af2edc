import { ChevronRightIcon } from "../../kit";
import styles from "./RowToggle.module.css";

interface RowToggleProps {
  isOpen: boolean;
  /** the accessible name */
  label: string;
}

/** The button with which the keyboard opens a row. Its click is handled by the row around it. */
export const RowToggle = ({ isOpen, label }: RowToggleProps) => (
  <button type="button" className={styles.toggle} aria-expanded={isOpen} aria-label={label}>
    <ChevronRightIcon size={14} />
  </button>
);
