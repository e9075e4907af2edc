import { CloseIcon } from "../../kit";
import styles from "./SettingsCloseButton.module.css";

interface SettingsCloseButtonProps {
  platform: string;
  onClick: () => void;
  title: string;
}

/**
 * Placed where users of the platform expect it: a small round button in the corner on macOS, elsewhere a button in the
 * row.
 */
export const SettingsCloseButton = ({ platform, onClick, title }: SettingsCloseButtonProps) => (
  <button
    type="button"
    className={`${styles.close} ${platform === "darwin" ? styles.corner : styles.inline}`}
    aria-label={title}
    title={title}
    onClick={onClick}
  >
    <CloseIcon size={platform === "darwin" ? 10 : 14} className={styles.glyph} />
  </button>
);
