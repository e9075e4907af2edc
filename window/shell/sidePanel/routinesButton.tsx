/*
 * Supplies the badge and the action of the routines button, both based on useUnread. Until the
 * feature's announcement is marked as seen, the badge is a plain dot. After that it counts ended
 * and failed runs, and a click marks them as viewed.
 */
import { useTabActions, useTabStore } from "../../chat";
import { useFeatureAnnouncementStore } from "../../composer";
import { useTranslation } from "../../i18n";
import { RailBadge, RailDot } from "../../kit";
import { unseenFailures, useRoutinesStore, useRoutineUnreadStore } from "../../routines";
import { useIsTopCollapsed, useLayoutStore } from "../layout/layoutStore";
import type { RailAction } from "./railEntry";

const ANNOUNCEMENT = "routines";

/** What has happened since the user last looked; null while the feature is still announced as new. */
function useUnread() {
  const isKnown = useFeatureAnnouncementStore(({ seen }) => Boolean(seen[ANNOUNCEMENT]));
  const ended = useRoutineUnreadStore(({ unread }) => unread);
  // Selects the length rather than the list, because a number compares equal between updates while
  // a newly built array would not.
  const failed = useRoutineUnreadStore((state) => unseenFailures(state).length);
  return isKnown ? { ended, failed } : null;
}

export function RoutinesBadge() {
  const unread = useUnread();
  if (!unread) return <RailDot testId="routines-rail-new-dot" />;
  const { ended, failed } = unread;
  const tone = failed > 0 ? "error" : undefined;
  // The larger count is shown, not the sum: 3 ended and 1 failed give a 3 in the error tone, and 0
  // ended and 2 failed give a 2.
  return <RailBadge count={Math.max(ended, failed)} tone={tone} testId="routines-rail-unread" />;
}

export function useRoutinesAction(): RailAction {
  const { t } = useTranslation();
  const { openSingletonTab } = useTabActions();
  const isShown = useTabStore(({ tabs, activeTabId }) =>
    tabs.some(({ id, type }) => id === activeTabId && type === "routines"),
  );
  const isCollapsed = useIsTopCollapsed();
  // While the feature is still announced, null becomes two zeros, so the action adds no label.
  const { ended, failed } = useUnread() ?? { ended: 0, failed: 0 };
  const hasNews = ended + failed > 0;
  // With 2 ended and 1 failed, both texts are joined by a comma. With 0 ended and 1 failed, the
  // tab's name comes first, so the label still says which button it is. With no failures, the
  // second item is false and is filtered out.
  const label = [
    ended > 0 ? t("common:sidePanel.routinesAltUnread", { count: ended }) : t("common:tabs.routines"),
    failed > 0 && t("routines:detail.failingBanner.title", { count: failed }),
  ];
  // The label key is left out entirely when there is no news, because a key with undefined would
  // override the entry's own label.
  return {
    selected: isShown && isCollapsed,
    ...(hasNews && { label: label.filter(Boolean).join(", ") }),
    onClick: () => {
      useFeatureAnnouncementStore.getState().markSeen(ANNOUNCEMENT);
      // The constant hasNews was computed during the render, so clearing the unread runs here
      // doesn't affect the check below.
      useRoutineUnreadStore.getState().markViewed();
      useLayoutStore.getState().setTopCollapsed(true);
      // Shows the list of routines, because the finished runs stand beside it. An open editor stays, since it
      // may hold unsaved changes.
      const { view, setView } = useRoutinesStore.getState();
      if (hasNews && view.kind === "detail") setView({ kind: "list" });
      openSingletonTab("routines");
    },
  };
}
