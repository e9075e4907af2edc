/*
 * Supplies the badge and the action of the apps button. Both read the same unread count, so the
 * number shown and the accessible name agree.
 */
import { useAppUnreadCount } from "../../apps";
import { useTabActions, useTabStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { RailBadge } from "../../kit";
import { useIsTopCollapsed, useLayoutStore } from "../layout/layoutStore";
import type { RailAction } from "./railEntry";

export const AppsBadge = () => <RailBadge count={useAppUnreadCount()} max={9} testId="apps-rail-unread" />;

export function useAppsAction(): RailAction {
  const { t } = useTranslation();
  const { openSingletonTab } = useTabActions();
  // Compares the active tab's type inside the selector, so other tab changes cause no re-render.
  const isShown = useTabStore(
    ({ tabs, activeTabId }) => tabs.find(({ id }) => id === activeTabId)?.type === "apps",
  );
  const count = useAppUnreadCount();
  return {
    selected: useIsTopCollapsed() && isShown,
    label: count > 0 ? t("common:sidePanel.appsAltUnread", { count }) : undefined,
    // The button counts as selected only with the top zone collapsed, so a click collapses it as
    // well as opening the tab.
    onClick: () => {
      useLayoutStore.getState().setTopCollapsed(true);
      openSingletonTab("apps");
    },
  };
}
