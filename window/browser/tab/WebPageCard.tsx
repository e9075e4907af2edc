/*
 * Shows a tab's title and address as a plain card, with a button that opens the address in a new
 * window.
 */
import { BLANK_PAGE } from "../../../contract";
import { contentAddress } from "../../bridge";
import { useCurrentProjectPath } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, ExternalLinkIcon, GlobeIcon } from "../../kit";
import styles from "./WebPageCard.module.css";

/** Shown instead of the page if no supported browser is installed. */
export function WebPageCard({ title, url }: { title: string; url: string }) {
  const { t } = useTranslation();
  const address = contentAddress(url, useCurrentProjectPath());
  return (
    <div className={styles.card}>
      <GlobeIcon size={40} />
      <h2>{title}</h2>
      {url !== BLANK_PAGE && <p>{url}</p>}
      <p>{t("common:webView.noBrowser")}</p>
      {/^https?:\/\//i.test(address) && (
        <Button variant="primary" onClick={() => window.open(address, "_blank", "noopener")}>
          <ExternalLinkIcon size={14} /> {t("common:buttons.open")}
        </Button>
      )}
    </div>
  );
}
