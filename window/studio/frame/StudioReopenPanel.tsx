/*
 * Puts the compact mode switch, a button that opens the sidebar and the mark for unread routines
 * in one small panel. Opening goes through the sidebar store.
 */
import { useTranslation } from "../../i18n";
import { IconButton, SidePanelIcon } from "../../kit";
import { ScheduledUnreadDot } from "../parts/marks";
import { STUDIO_SIDEBAR_PANEL_ID, useStudioSidebarStore } from "../store/sidebarStore";
import { useStudioRoutineUnread } from "../store/useStudioRoutineUnread";
import styles from "./frame.module.css";
import { StudioModeSwitch } from "./StudioModeSwitch";

/** Shown while the sidebar is hidden, with a button to open it. */
export function StudioReopenPanel() {
  // `aria-expanded` is fixed at false below, because this panel is meant for the time when the
  // sidebar is collapsed.
  const { t } = useTranslation();
  const { unread } = useStudioRoutineUnread();
  return (
    <div className={styles.reopen}>
      <StudioModeSwitch compact />
      <IconButton
        icon={SidePanelIcon}
        label={t("common:studio.sidebar.expandPanel")}
        aria-expanded={false}
        aria-controls={STUDIO_SIDEBAR_PANEL_ID}
        data-testid="studio-sidebar-reopen"
        onClick={() => useStudioSidebarStore.getState().setCollapsed(false)}
      />
      <ScheduledUnreadDot unread={unread} label={t("common:studio.sidebar.scheduledUpdated")} />
    </div>
  );
}
