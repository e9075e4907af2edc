/*
 * Explains error reports in one of two versions, depending on whether the host offers "reports".
 * If it does, the text lists what the user can do and what a report includes. If not, a local
 * introduction and a list of what is saved take their place. `Points` turns a list of text keys
 * into bullets.
 */
import { hostOffers } from "../../core";
import { type TextKey, useTranslation } from "../../i18n";
import { SettingContainer, SettingTitle } from "../../kit";
import styles from "./ErrorReportingSettings.module.css";

/**
 * Holds keys and not texts, because the translation happens on rendering.
 */
const OFFERED: TextKey[] = [
  "settings:privacy.errorReporting.bullet.viewDetails",
  "settings:privacy.errorReporting.bullet.describe",
  "settings:privacy.errorReporting.bullet.submit",
  "settings:privacy.errorReporting.bullet.restart",
];
const INCLUDED: TextKey[] = [
  "settings:privacy.errorReporting.bullet.stackTrace",
  "settings:privacy.errorReporting.bullet.appVersion",
  "settings:privacy.errorReporting.bullet.description",
];
/**
 * Builds on `INCLUDED`, so it has 3 + 2 = 5 points, and a point added there shows up in both
 * versions.
 */
const SAVED: TextKey[] = [
  ...INCLUDED,
  "settings:privacy.errorReporting.local.log",
  "settings:privacy.errorReporting.local.chat",
];

/** Explains the reports that the user can make after a failure. */
export function ErrorReportingSettings() {
  const { t } = useTranslation();
  // Selects the introduction, the list and the closing note alike, so that all three belong to the
  // same version.
  const isSent = hostOffers("reports");
  return (
    <SettingContainer id="setting-error-reporting" className={styles.text}>
      <SettingTitle>{t("settings:privacy.errorReporting.title")}</SettingTitle>
      {isSent ? (
        <>
          <p>{t("settings:privacy.errorReporting.intro")}</p>
          <Points texts={OFFERED} />
          <p>{t("settings:privacy.errorReporting.reportsInclude")}</p>
        </>
      ) : (
        <p>{t("settings:privacy.errorReporting.local.intro")}</p>
      )}
      <Points texts={isSent ? INCLUDED : SAVED} />
      <p>
        <strong>{t("settings:privacy.errorReporting.privacyNoteLabel")}</strong>{" "}
        {t(`settings:privacy.errorReporting.${isSent ? "privacyNote" : "local.note"}`)}
      </p>
    </SettingContainer>
  );
}

/**
 * Each text key is also the React key, so a list must not name the same text twice.
 */
function Points({ texts }: { texts: TextKey[] }) {
  const { t } = useTranslation();
  return (
    <ul>
      {texts.map((text) => (
        <li key={text}>{t(text)}</li>
      ))}
    </ul>
  );
}
