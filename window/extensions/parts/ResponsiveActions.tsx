import { useTranslation } from "../../i18n";
import { Button, type Icon, MenuButton, type MenuItem, MoreIcon } from "../../kit";
import { Line } from "./parts";
import styles from "./parts.module.css";

/** Cards narrower than this, in px, show their actions in a menu. */
export const COMPACT_CARD = 520;
/** Pages narrower than this show their filters in a menu. */
export const COMPACT_PAGE = 560;

export interface ResponsiveAction
  extends Pick<MenuItem, "id" | "tone" | "disabled" | "separatorBefore" | "onSelect"> {
  label: string;
  icon: Icon;
  hidden?: boolean;
  busy?: boolean;
}

/** The actions of a card: buttons in a row, or a menu where space is short. */
export function ResponsiveActions({
  actions,
  isCompact,
}: {
  actions: ResponsiveAction[];
  isCompact: boolean;
}) {
  const { t } = useTranslation();
  const shown = actions.filter(({ hidden }) => !hidden);
  const more = t("settings:responsive.moreActions");
  if (!shown.length) return null;
  if (!isCompact)
    return (
      <Line className={styles.end}>
        {shown.map(({ id, label, icon: Icon, tone, disabled, busy, onSelect }) => (
          <Button
            small
            key={id}
            variant={tone === "danger" ? "danger" : "secondary"}
            className={tone === "accent" ? styles.ai : ""}
            disabled={disabled}
            busy={busy}
            onClick={onSelect}
          >
            {!busy && <Icon size={12} />}
            {label}
          </Button>
        ))}
      </Line>
    );
  return (
    <MenuButton
      ariaLabel={more}
      items={shown.map(({ icon: Icon, ...action }) => ({ ...action, icon: <Icon size={14} /> }))}
    >
      {(button) => (
        <Button small className={styles.end} aria-label={more} title={more} {...button}>
          <MoreIcon size={14} />
        </Button>
      )}
    </MenuButton>
  );
}
