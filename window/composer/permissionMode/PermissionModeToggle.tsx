/*
 * Renders the button that shows the chat's permission mode and, while it is open, the menu of
 * modes above it in the markup. Neither component holds state: the open flag, the highlighted
 * entry and the actions come in through the menu object, which the editor shares so that it can
 * handle the keys. For this reason the code here takes care to leave the focus in the editor.
 */
import { PERMISSION_MODE_ORDER, type PermissionMode } from "../../../contract";
import { useTranslation } from "../../i18n";
import { ChatIcon, EyeIcon, type Icon, LockIcon, PencilIcon, WheelIcon } from "../../kit";
import { useComposer } from "../chatInput/composerContext";
import { ControlButton } from "../controls/ControlButton";
import styles from "./PermissionModeToggle.module.css";
import type { PermissionMenuState } from "./usePermissionMenu";

/**
 * The Record type makes the compiler demand an icon for each mode, so a new mode can't be added
 * without one.
 */
const ICONS: Record<PermissionMode, Icon> = {
  0: ChatIcon,
  1: LockIcon,
  2: EyeIcon,
  3: PencilIcon,
  4: WheelIcon,
};

export interface PermissionModeToggleProps {
  mode: PermissionMode;
  menu: PermissionMenuState;
}

export function PermissionModeToggle({ mode, menu }: PermissionModeToggleProps) {
  const { t } = useTranslation();
  const { isCondensed, editor } = useComposer();
  const ModeIcon = ICONS[mode];
  const name = t(`common:permissionMode.labels.${mode}`);
  // The ref spans the button as well as the menu. If it covered the menu alone, pressing the
  // button would close the menu as an outside click, and the click that follows would open it
  // again.
  return (
    <div ref={menu.area} className={styles.place}>
      {menu.isOpen && <PermissionModeMenu mode={mode} menu={menu} />}
      <ControlButton
        label={`${t("chat:input.permissionMode.ariaLabel")}: ${name}`}
        tooltip={t(`common:permissionMode.descriptions.${mode}`)}
        hideTooltip={menu.isOpen}
        aria-haspopup="menu"
        aria-expanded={menu.isOpen}
        onClick={() => {
          // The toggle doesn't change this render's menu object, so isOpen still holds the old
          // value on the next line. False there means that the menu is just opening, and the
          // editor needs the focus to receive its keys.
          menu.toggle();
          if (!menu.isOpen) editor.current?.focus();
        }}
      >
        <ModeIcon size={16} />
        {!isCondensed && name}
      </ControlButton>
    </div>
  );
}

function PermissionModeMenu({ mode: current, menu }: PermissionModeToggleProps) {
  const { t } = useTranslation();
  return (
    <div role="menu" aria-label={t("chat:input.permissionMode.ariaLabel")} className={styles.menu}>
      {PERMISSION_MODE_ORDER.map((mode) => {
        const ModeIcon = ICONS[mode];
        // Preventing the default of mousedown keeps the focus in the editor during a click, and
        // the negative tabIndex keeps entries out of the tab order.
        return (
          <button
            key={mode}
            type="button"
            role="menuitemradio"
            aria-checked={mode === current}
            tabIndex={-1}
            className={styles.mode}
            data-highlighted={mode === menu.highlighted || undefined}
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => menu.choose(mode)}
          >
            <ModeIcon size={16} />
            <span className={styles.label}>{t(`common:permissionMode.labels.${mode}`)}</span>
            <span className={styles.description}>{t(`common:permissionMode.descriptions.${mode}`)}</span>
          </button>
        );
      })}
    </div>
  );
}
