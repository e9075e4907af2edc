/*
 * Shows the changelog of one version in a dialog, with the new features first and the bug fixes
 * after them. A feature with sub-points becomes an expandable entry, one without them a plain
 * paragraph. The cross, the main button and cancelling the dialog all lead to the same `onClose`,
 * so the owner can't tell them apart.
 */
import { useId } from "react";
import { useTranslation } from "../../i18n";
import { Button, CloseIcon, Dialog, DialogButtons, DialogTitle, IconButton } from "../../kit";
import styles from "./updates.module.css";
import type { Changelog } from "./useChangelogOnUpgrade";

export function UpdateNotification({ changelog, onClose }: { changelog: Changelog; onClose(): void }) {
  const { t } = useTranslation();
  // Ties the dialog to its title for screen readers; the generated id can't clash with others in
  // the window.
  const titleId = useId();
  // The texts of the entries serve as React keys, so no text may occur twice within its list. The
  // heading for bug fixes is left out when there are none, whereas the one for features is shown
  // in any case.
  const { version, title, features, bugs } = changelog;
  return (
    <Dialog onCancel={onClose} aria-labelledby={titleId} className={styles.changelog}>
      <div className={styles.amounts}>
        <DialogTitle id={titleId}>{t("settings:update.title")}</DialogTitle>
        <IconButton icon={CloseIcon} label={t("common:buttons.close")} onClick={onClose} />
      </div>
      <div className={styles.notes}>
        <h3>
          {t("settings:updateNotification.versionLabel", { version })}
          {title && ` - "${title}"`}
        </h3>
        <h4 className={styles.kicker}>{t("settings:update.newFeatures")}</h4>
        {features.map(({ main, sub = [] }) =>
          sub.length === 0 ? (
            <p key={main}>{main}</p>
          ) : (
            <details key={main}>
              <summary>{main}</summary>
              <ul>
                {sub.map((point) => (
                  <li key={point}>{point}</li>
                ))}
              </ul>
            </details>
          ),
        )}
        {bugs.length > 0 && <h4 className={styles.kicker}>{t("settings:update.bugFixes")}</h4>}
        {bugs.map((bug) => (
          <p key={bug}>{bug}</p>
        ))}
      </div>
      <DialogButtons>
        <Button variant="primary" autoFocus onClick={onClose}>
          {t("common:buttons.gotIt")}
        </Button>
      </DialogButtons>
    </Dialog>
  );
}
