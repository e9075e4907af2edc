import type { SingletonTabType } from "../../../chat";
import type { TextKey } from "../../../i18n";

export interface FeatureAnnouncement {
  id: string;
  badgeKey: TextKey;
  /** may contain bold words in <b> tags */
  messageKey: TextKey;
  cta?: { labelKey: TextKey; tab: SingletonTabType };
  /** puts a dot on the feature's button in the side bar until the user has seen the announcement */
  showRailDot: boolean;
}

/** The most important one comes first. */
export const FEATURE_ANNOUNCEMENTS: readonly FeatureAnnouncement[] = [
  {
    id: "routines",
    badgeKey: "announcements:routines.badge",
    messageKey: "announcements:routines.message",
    cta: { labelKey: "announcements:routines.cta", tab: "routines" },
    showRailDot: true,
  },
];
