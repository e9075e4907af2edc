import { ChevronRightIcon } from "../../kit";
import styles from "./RowToggle.module.css";

interface RowToggleProps {
  isOpen: boolean;
  /** what the row is about */
  label: string;
}

/** Opens a row by the keyboard. Its click is that of the row around it. */
export const RowToggle = ({ isOpen, label }: RowToggleProps) => (
  <button type="button" className={styles.toggle} aria-expanded={isOpen} aria-label={label}>
    <ChevronRightIcon size={14} />
  </button>
);
