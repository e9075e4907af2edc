/*
 * Shows a card with the title and address in place of the page itself. The button passes the
 * address and the project's path to `openWebPage`, which opens a window only if the result is an
 * http or https address.
 */
import { useCurrentProjectPath } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, ExternalLinkIcon, GlobeIcon } from "../../kit";
import { openWebPage } from "./openWebPage";
import styles from "./WebPageCard.module.css";

/** A tab's web page, which opens in a window of its own. */
export function WebPageCard({ title, url }: { title: string; url: string }) {
  const { t } = useTranslation();
  const projectPath = useCurrentProjectPath();
  return (
    <div className={styles.card}>
      <GlobeIcon size={40} />
      <h2>{title}</h2>
      <p>{url}</p>
      <Button variant="primary" onClick={() => openWebPage(url, projectPath)}>
        <ExternalLinkIcon size={14} /> {t("common:buttons.open")}
      </Button>
    </div>
  );
}
