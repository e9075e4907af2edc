/*
 * Shows one announcement at a time above the composer's other content, taken from a fixed list and
 * a store of the ids already seen. Both buttons mark the current id as seen, which renders the
 * banner again with the next announcement or removes it.
 */
import { promptInputStore, useTabActions } from "../../../chat";
import { Trans, useTranslation } from "../../../i18n";
import { Badge, Button, CloseIcon, IconButton } from "../../../kit";
import styles from "./FeatureAnnouncementBanner.module.css";
import { useFeatureAnnouncementStore } from "./featureAnnouncementStore";
import { FEATURE_ANNOUNCEMENTS } from "./featureAnnouncements";

/** Introduces a new feature until the user opens or dismisses it. */
export function FeatureAnnouncementBanner() {
  const { t } = useTranslation();
  const { openSingletonTab } = useTabActions();
  const { seen, markSeen } = useFeatureAnnouncementStore();
  // The list's order decides: of two unseen entries the first is shown, and the second follows
  // once the first is marked.
  const announcement = FEATURE_ANNOUNCEMENTS.find(({ id }) => !seen[id]);
  if (!announcement) return null;
  const { id, badgeKey, messageKey, cta } = announcement;
  return (
    <div className={styles.banner} data-testid="feature-announcement" data-feature={id}>
      <Badge tone="accent" className={styles.badge}>
        {t(badgeKey)}
      </Badge>
      <span className={styles.message}>
        <Trans i18nKey={messageKey} components={{ b: <b /> }} />
      </span>
      {cta && (
        <Button
          data-testid="feature-announcement-cta"
          onClick={() => {
            openSingletonTab(cta.tab);
            markSeen(id);
          }}
        >
          {t(cta.labelKey)}
        </Button>
      )}
      <IconButton
        icon={CloseIcon}
        iconSize={16}
        label={t("announcements:dismiss")}
        data-testid="feature-announcement-dismiss"
        onClick={() => {
          markSeen(id);
          // The button that had the focus belongs to the dismissed announcement, so the focus goes
          // to the prompt and the user can type on.
          promptInputStore.getState().requestFocus();
        }}
      />
    </div>
  );
}
