import type { SingletonTabType } from "../../../chat";
import type { TextKey } from "../../../i18n";

export interface FeatureAnnouncement {
  id: string;
  badgeKey: TextKey;
  /** may contain bold words in <b> tags */
  messageKey: TextKey;
  cta?: { labelKey: TextKey; tab: SingletonTabType };
  /** marks the feature in the side rail until the user has seen it */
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
