import { Fragment, type ReactNode } from "react";
import type { AuthAccount } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Badge, Button } from "../../kit";
import styles from "./AccountSwitcher.module.css";

export function PlanBadge({ plan }: { plan?: string | null }) {
  const { t } = useTranslation();
  if (plan !== "enterprise" && plan !== "team") return null;
  return (
    <Badge data-testid="account-plan-badge">
      {plan === "team"
        ? t("settings:account.switcher.planTeam")
        : t("settings:account.switcher.planEnterprise")}
    </Badge>
  );
}

interface AccountOptionProps {
  account: AuthAccount;
  onChoose: () => void;
  onRemove: () => void;
}

export function AccountOption({ account, onChoose, onRemove }: AccountOptionProps) {
  const { t } = useTranslation();
  const { id, email, name, plan, isActive, needsReauth } = account;
  const details: [string, ReactNode][] = [];
  if (name) details.push(["name", name]);
  if (plan === "enterprise" || plan === "team") details.push(["plan", <PlanBadge key="plan" plan={plan} />]);
  if (needsReauth)
    details.push([
      "reauth",
      <Badge key="reauth" data-testid="account-reauth-badge">
        {t("settings:account.switcher.needsReauth")}
      </Badge>,
    ]);
  return (
    <div
      role="option"
      tabIndex={0}
      aria-selected={isActive}
      aria-label={needsReauth ? t("settings:account.switcher.signBackIn", { email }) : undefined}
      className={styles.option}
      data-expired={needsReauth || undefined}
      data-testid={`account-option-${id}`}
      onClick={onChoose}
      onKeyDown={(event) => {
        if (event.target !== event.currentTarget || (event.key !== "Enter" && event.key !== " ")) return;
        event.preventDefault();
        onChoose();
      }}
    >
      <span className={styles.who}>
        <span className={styles.email}>{email}</span>
        {details.length > 0 && (
          <span className={styles.details}>
            {details.map(([key, detail], index) => (
              <Fragment key={key}>
                {index > 0 && <span aria-hidden="true">·</span>}
                {detail}
              </Fragment>
            ))}
          </span>
        )}
      </span>
      {!isActive && (
        <Button
          variant="quiet"
          className={styles.remove}
          aria-label={t("settings:account.switcher.remove", { email })}
          data-testid={`account-remove-${id}`}
          onClick={(event) => {
            event.stopPropagation();
            onRemove();
          }}
        >
          {t("settings:account.switcher.removeShort")}
        </Button>
      )}
    </div>
  );
}
