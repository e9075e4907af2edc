import { useEffect, useState } from "react";
import { useTranslation } from "../../i18n";
import { Button, ConfirmModal, SparkleIcon, TextInput, usePresence, WarningIcon } from "../../kit";
import styles from "./Confirmations.module.css";
import {
  type DestructiveQuestion,
  useCompanionConfirmationStore,
  useCompanionDestructiveConfirmStore,
} from "./confirmationStores";

export function CompanionConfirmationToastHost() {
  const { t } = useTranslation();
  const oldest = useCompanionConfirmationStore(({ pending }) => pending.at(0));
  const { shown, isLeaving } = usePresence(oldest);
  useEffect(() => {
    if (!oldest) return;
    const before = document.activeElement;
    const deny = () => oldest.answer("deny");
    document.getElementById(`companion-toast-deny-${oldest.token}`)?.focus();
    window.addEventListener("blur", deny);
    return () => {
      window.removeEventListener("blur", deny);
      if (before instanceof HTMLElement) before.focus();
    };
  }, [oldest]);
  return (
    <div className={styles.corner} aria-live="polite">
      {shown && (
        <div
          key={shown.token}
          role="dialog"
          inert={isLeaving}
          aria-label={t("common:companion.confirm.label")}
          aria-describedby={`companion-toast-body-${shown.token}`}
          data-companion-target="companion-confirmation-toast"
          className={styles.toast}
        >
          <strong className={styles.head}>
            <SparkleIcon /> {t("common:companion.confirm.wants", { verb: shown.verb })}
          </strong>
          <small className={styles.action}>
            {t("common:companion.confirm.action", { id: shown.actionId })}
          </small>
          <p id={`companion-toast-body-${shown.token}`}>
            {t("common:companion.confirm.question", { verb: shown.verb })}
          </p>
          <div className={styles.buttons}>
            <Button id={`companion-toast-deny-${shown.token}`} onClick={() => shown.answer("deny")}>
              {t("common:buttons.deny")}
            </Button>
            <Button onClick={() => shown.answer("always")}>{t("common:buttons.alwaysAllow")}</Button>
            <Button variant="primary" onClick={() => shown.answer("allow")}>
              {t("common:companion.confirm.allow")}
            </Button>
          </div>
        </div>
      )}
    </div>
  );
}

export function DestructiveConfirmHost() {
  const { shown, isLeaving } = usePresence(useCompanionDestructiveConfirmStore(({ pending }) => pending));
  return shown && <DestructiveConfirmationModal key={shown.token} item={shown} isLeaving={isLeaving} />;
}

function DestructiveConfirmationModal({
  item,
  isLeaving,
}: {
  item: DestructiveQuestion;
  isLeaving: boolean;
}) {
  const { t } = useTranslation();
  const { verb, confirmationText: phrase, token } = item;
  const [typed, setTyped] = useState("");
  const matches = !phrase || typed === phrase;
  const decline = () => item.answer("decline");
  return (
    <ConfirmModal
      tone="danger"
      isLeaving={isLeaving}
      onCancel={decline}
      title={
        <span className={styles.head}>
          <WarningIcon /> {t("common:companion.confirm.wants", { verb })}.
        </span>
      }
      actions={
        <>
          <Button autoFocus onClick={decline}>
            {t("common:buttons.decline")}
          </Button>
          <Button
            variant="danger"
            data-testid="destructive-confirm-btn"
            disabled={!matches}
            onClick={() => item.answer("confirm")}
          >
            {verb[0].toUpperCase() + verb.slice(1)}
          </Button>
        </>
      }
    >
      <div className={styles.body} data-companion-target="companion-destructive-modal">
        <small className={styles.action}>{t("common:companion.confirm.action", { id: item.actionId })}</small>
        {item.destructiveDetail}
        {item.bodyPreview && (
          <figure>
            <figcaption>{t("common:companion.confirm.messageToSend")}</figcaption>
            <pre>{item.bodyPreview}</pre>
          </figure>
        )}
        {phrase && (
          <>
            <span id={`destructive-hint-${token}`}>
              {t("common:companion.confirm.hint")} <code>{phrase}</code>:
            </span>
            <TextInput
              value={typed}
              autoComplete="off"
              autoCorrect="off"
              spellCheck={false}
              aria-label={t("common:companion.confirm.typePhrase", { phrase })}
              aria-describedby={`destructive-hint-${token}`}
              aria-invalid={typed ? !matches : undefined}
              onChange={({ target }) => setTyped(target.value)}
            />
            <span role="status" className={styles.unseen}>
              {matches && t("common:companion.confirm.matches")}
            </span>
          </>
        )}
      </div>
    </ConfirmModal>
  );
}
