import { useEffect } from "react";
import { useTranslation } from "../../i18n";
import { KeyboardIcon } from "../../kit";
import { ShortcutGroups } from "../../settings";
import styles from "./CheatSheetOverlay.module.css";

/** All shortcuts at a glance. */
export function CheatSheetOverlay({ onRequestClose }: { onRequestClose: () => void }) {
  const { t } = useTranslation();

  useEffect(() => {
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key !== "Escape") return;
      // Or the same key would stop the turn behind the sheet.
      event.preventDefault();
      onRequestClose();
    };
    window.addEventListener("keydown", closeOnEscape, true);
    return () => window.removeEventListener("keydown", closeOnEscape, true);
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
