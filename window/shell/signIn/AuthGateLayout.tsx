/*
 * Centres the logo and the given content in a column, which the sign-in pages and the loading
 * notice share. Without a card, the content stands bare and the notice about the terms is left
 * out.
 */
import type { ReactNode } from "react";
import { useTranslation } from "../../i18n";
import mark from "../../icon.svg";
import styles from "./AuthGate.module.css";
import { PRIVACY_URL, TERMS_URL } from "./makerPages";

/** The layout of the sign-in pages. With a card, it also shows links to the terms that its forms refer to. */
export function AuthGateLayout({ children, showCard = true }: { children: ReactNode; showCard?: boolean }) {
  const { t } = useTranslation();
  return (
    <main className={styles.gate}>
      <div className={styles.column}>
        <div className={showCard ? styles.card : styles.bare}>
          <img className={styles.logo} src={mark} width={64} height={64} alt={t("common:app.landingTitle")} />
          {children}
        </div>
        {showCard && <TermsNotice />}
      </div>
    </main>
  );
}

/**
 * The sentence is put together from translated pieces around two links. The explicit spaces are
 * needed because JSX drops whitespace at line breaks. Both links open outside the app's own page,
 * which they get no handle to.
 */
function TermsNotice() {
  const { t } = useTranslation();
  return (
    <p className={styles.terms}>
      {t("common:auth.termsPrefix")}{" "}
      <a href={TERMS_URL} target="_blank" rel="noopener noreferrer">
        {t("settings:about.terms")}
      </a>{" "}
      {t("common:auth.termsAnd")}{" "}
      <a href={PRIVACY_URL} target="_blank" rel="noopener noreferrer">
        {t("settings:about.privacy")}
      </a>
    </p>
  );
}
