import styles from "./Spinner.module.css";

interface SpinnerProps {
  /** width and height in px */
  size?: number;
  /** for screen readers; omit it beside a text that says the same */
  label?: string;
}

export const Spinner = ({ size = 16, label }: SpinnerProps) => (
  <span
    className={styles.spinner}
    style={{ width: size, height: size }}
    {...(label ? { role: "status", "aria-label": label } : { "aria-hidden": true })}
  />
);
