/*
 * Draws a button that acts as a switch and keeps no state of its own. A click only reports the
 * opposite of `checked`; the switch turns when the caller passes that value back.
 */
import styles from "./ToggleSwitch.module.css";

interface ToggleSwitchProps {
  checked: boolean;
  onChange: (next: boolean) => void;
  disabled?: boolean;
  title?: string;
  className?: string;
  id?: string;
  "aria-label"?: string;
  "aria-labelledby"?: string;
  "data-testid"?: string;
}

export const ToggleSwitch = ({ checked, onChange, className = "", ...props }: ToggleSwitchProps) => (
  <button
    type="button"
    role="switch"
    aria-checked={checked}
    className={`${styles.track} ${className}`}
    onClick={() => onChange(!checked)}
    {...props}
  >
    <span className={styles.knob} />
  </button>
);
