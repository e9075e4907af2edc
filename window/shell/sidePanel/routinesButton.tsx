import { useTabActions, useTabStore } from "../../chat";
import { useFeatureAnnouncementStore } from "../../composer";
import { useTranslation } from "../../i18n";
import { RailBadge, RailDot } from "../../kit";
import { useRoutinesStore, useRoutineUnreadStore } from "../../routines";
import { useIsTopCollapsed, useLayoutStore } from "../layout/layoutStore";
import type { RailAction } from "./railEntry";

const ANNOUNCEMENT = "routines";

/** The number of runs that have ended since the user last looked; null while the feature is still announced as new. */
function useUnread(): number | null {
  const isKnown = useFeatureAnnouncementStore(({ seen }) => Boolean(seen[ANNOUNCEMENT]));
  return useRoutineUnreadStore(({ unread }) => (isKnown ? unread : null));
}

export function RoutinesBadge() {
  const count = useUnread();
  return count === null ? (
    <RailDot testId="routines-rail-new-dot" />
  ) : (
    <RailBadge count={count} testId="routines-rail-unread" />
  );
}

export function useRoutinesAction(): RailAction {
  const { t } = useTranslation();
  const { openSingletonTab } = useTabActions();
  const isShown = useTabStore(({ tabs, activeTabId }) =>
    tabs.some(({ id, type }) => id === activeTabId && type === "routines"),
  );
  const isCollapsed = useIsTopCollapsed();
  const count = useUnread();
  return {
    selected: isShown && isCollapsed,
    ...(count ? { label: t("common:sidePanel.routinesAltUnread", { count }) } : {}),
    onClick: () => {
      useFeatureAnnouncementStore.getState().markSeen(ANNOUNCEMENT);
      useRoutineUnreadStore.getState().markViewed();
      useLayoutStore.getState().setTopCollapsed(true);
      // Shows the list of routines, because the finished runs stand beside it. An open editor stays, since it
      // may hold unsaved changes.
      const { view, setView } = useRoutinesStore.getState();
      if (count && view.kind === "detail") setView({ kind: "list" });
      openSingletonTab("routines");
    },
  };
}
