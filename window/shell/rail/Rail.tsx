/*
 * Renders the app menu and the settings button as two separate groups. The settings button opens
 * nothing itself: its click dispatches "open-settings" on the window, so whatever shows the
 * settings must listen for exactly that event name.
 */
import { useTranslation } from "../../i18n";
import { SettingsIcon } from "../../workspace/kit";
import { AppMenuButton } from "./AppMenuButton";
import styles from "./Rail.module.css";
import { RailButton } from "./RailButton";

/** The narrow column of buttons at the window's left edge. */
export function Rail() {
  const { t } = useTranslation();
  return (
    <nav className={`side-panel-wrapper ${styles.rail}`}>
      <div className={styles.group}>
        <AppMenuButton />
      </div>
      <div className={styles.group}>
        <RailButton
          id="settings"
          title={t("settings:sidePanel.applicationSettings")}
          label={t("settings:title")}
          icon={<SettingsIcon size={20} />}
          onClick={() => window.dispatchEvent(new CustomEvent("open-settings"))}
        />
      </div>
    </nav>
  );
}
