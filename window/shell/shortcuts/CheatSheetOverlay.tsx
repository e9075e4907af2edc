import { useEffect } from "react";
import { useTranslation } from "../../i18n";
import { KeyboardIcon } from "../../kit";
import { ShortcutGroups } from "../../settings";
import styles from "./CheatSheetOverlay.module.css";

/** All shortcuts at a glance. */
export function CheatSheetOverlay({ onRequestClose }: { onRequestClose: () => void }) {
  const { t } = useTranslation();

  useEffect(() => {
    const closeOnEscape = (event: KeyboardEvent) => event.key === "Escape" && onRequestClose();
    window.addEventListener("keydown", closeOnEscape);
    return () => window.removeEventListener("keydown", closeOnEscape);
  }, [onRequestClose]);

  return (
    <div className={styles.overlay}>
      <section aria-label={t("common:cheatSheet.title")} className={styles.sheet}>
        <h2 className={styles.title}>
          <KeyboardIcon size={20} /> {t("common:cheatSheet.title")}
        </h2>
        <div className={styles.groups}>
          <ShortcutGroups />
        </div>
      </section>
    </div>
  );
}
