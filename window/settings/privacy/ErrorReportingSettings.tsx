import { type TextKey, useTranslation } from "../../i18n";
import { SettingContainer, SettingTitle } from "../../kit";
import styles from "./ErrorReportingSettings.module.css";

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

/** Explains the reports that the user can send after a failure. */
export function ErrorReportingSettings() {
  const { t } = useTranslation();
  return (
    <SettingContainer id="setting-error-reporting" className={styles.text}>
      <SettingTitle>{t("settings:privacy.errorReporting.title")}</SettingTitle>
      <p>{t("settings:privacy.errorReporting.intro")}</p>
      <Points texts={OFFERED} />
      <p>{t("settings:privacy.errorReporting.reportsInclude")}</p>
      <Points texts={INCLUDED} />
      <p>
        <strong>{t("settings:privacy.errorReporting.privacyNoteLabel")}</strong>{" "}
        {t("settings:privacy.errorReporting.privacyNote")}
      </p>
    </SettingContainer>
  );
}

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
