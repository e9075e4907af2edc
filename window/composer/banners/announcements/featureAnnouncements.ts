import type { SingletonTabType } from "../../../chat";
import type { TextKey } from "../../../i18n";

/** A new feature that the user is told about once. */
export interface FeatureAnnouncement {
  id: string;
  badgeKey: TextKey;
  /** bold words stand between <b> and </b> */
  messageKey: TextKey;
  cta?: { labelKey: TextKey; tab: SingletonTabType };
  /** the side rail marks the feature until the user has seen it */
  showRailDot: boolean;
}

/** The most important first. */
export const FEATURE_ANNOUNCEMENTS: readonly FeatureAnnouncement[] = [
  {
    id: "routines",
    badgeKey: "announcements:routines.badge",
    messageKey: "announcements:routines.message",
    cta: { labelKey: "announcements:routines.cta", tab: "routines" },
    showRailDot: true,
  },
];
