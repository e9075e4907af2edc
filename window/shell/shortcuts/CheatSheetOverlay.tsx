import { useEffect, useRef } from "react";
import { useTranslation } from "../../i18n";
import { KeyboardIcon } from "../../kit";
import { ShortcutGroups } from "../../settings";
import styles from "./CheatSheetOverlay.module.css";

export function CheatSheetOverlay({ onRequestClose }: { onRequestClose: () => void }) {
  const { t } = useTranslation();
  const sheet = useRef<HTMLElement>(null);

  // Scrolls by script, because the browser zooms when the wheel turns while the modifier key is held.
  useEffect(() => {
    const scroll = (event: WheelEvent) => {
      event.preventDefault();
      sheet.current?.scrollBy(event.deltaX, event.deltaY);
    };
    window.addEventListener("wheel", scroll, { passive: false });
    return () => window.removeEventListener("wheel", scroll);
  }, []);

  useEffect(() => {
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key !== "Escape") return;
      // Prevents the default, because the same key also stops a running turn.
      event.preventDefault();
      onRequestClose();
    };
    window.addEventListener("keydown", closeOnEscape, true);
    return () => window.removeEventListener("keydown", closeOnEscape, true);
  }, [onRequestClose]);

  return (
    <div className={styles.overlay}>
      <section ref={sheet} aria-label={t("common:cheatSheet.title")} className={styles.sheet}>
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
