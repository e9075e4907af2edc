/*
 * Lays out a card from a text with an optional title and buttons, and builds the error and
 * no-project cards on it. The settings button and the stale dot stand apart from the card, so that
 * the banner and the header can use them without it.
 */
import type { ReactNode } from "react";
import type { UnusableHelper } from "../../../contract";
import { raise } from "../../bridge";
import { useTranslation } from "../../i18n";
import { Button, GraphIcon } from "../../kit";
import { isFromNamingModel } from "../status/readStatus";
import styles from "./cards.module.css";

export const Card = ({ title, text, children }: { title?: string; text: string; children?: ReactNode }) => (
  <section className={styles.card}>
    <GraphIcon size={28} className={styles.muted} />
    {title && <h2>{title}</h2>}
    <p className={styles.muted}>{text}</p>
    <div className={styles.actions}>{children}</div>
  </section>
);

export function CodeMapErrorCard({ message, onRetry }: { message: string; onRetry(): void }) {
  const { t } = useTranslation();
  return (
    <Card title={t("common:codeMap.errorTitle")} text={message}>
      <Button onClick={onRetry}>{t("common:codeMap.retryButton")}</Button>
    </Card>
  );
}

/**
 * The hook is called inside the expression, but still exactly once in each render of this
 * component, as React requires.
 */
export const CodeMapNoProjectCard = () => <Card text={useTranslation().t("common:codeMap.noProject")} />;

/** Opens the settings page where the model is selected. */
export function SettingsButton({ helper }: { helper: UnusableHelper | null }) {
  const { t } = useTranslation();
  // A helper that comes from the naming model leads to the code map's own tab, another one to the
  // tab of the model providers.
  const detail = { tab: isFromNamingModel(helper) ? "code_map" : "llm_providers" };
  return <Button onClick={() => raise("open-settings", detail)}>{t("common:buttons.openSettings")}</Button>;
}

export const StaleDot = () => <span className={styles.dot} />;
