/*
 * Draws a labelled checkbox that reports its new state as a plain boolean.
 */
import styles from "./editor.module.css";

interface OptionCardProps {
  label: string;
  title?: string;
  checked: boolean;
  disabled?: boolean;
  onChange(checked: boolean): void;
}

/**
 * `box` holds the remaining props, checked and disabled, for the input.
 */
export const OptionCard = ({ label, title, onChange, ...box }: OptionCardProps) => (
  <label className={styles.option} title={title}>
    <input type="checkbox" {...box} onChange={(event) => onChange(event.target.checked)} />
    {label}
  </label>
);
