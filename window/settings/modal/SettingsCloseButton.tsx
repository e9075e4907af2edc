import { CloseIcon } from "../../kit";
import styles from "./SettingsCloseButton.module.css";

interface SettingsCloseButtonProps {
  platform: string;
  onClick: () => void;
  title: string;
}

/** Where the platform's users look for it: a small round one in the corner on macOS, elsewhere one in the row. */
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
