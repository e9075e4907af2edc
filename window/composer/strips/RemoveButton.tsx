/*
 * A small cross that removes one item of a strip. Its accessible name includes the item's name, so
 * that several crosses can be told apart.
 */
import { useTranslation } from "../../i18n";
import { CloseIcon } from "../../kit";
import styles from "./strips.module.css";

export function RemoveButton({ name, onClick }: { name: string; onClick(): void }) {
  const { t } = useTranslation();
  return (
    <button
      type="button"
      data-serial-clicks
      className={styles.remove}
      aria-label={`${t("common:buttons.remove")}: ${name}`}
      onClick={(event) => {
        // Keeps the click from also triggering handlers on elements around the button.
        event.stopPropagation();
        onClick();
      }}
    >
      <CloseIcon size={10} />
    </button>
  );
}
