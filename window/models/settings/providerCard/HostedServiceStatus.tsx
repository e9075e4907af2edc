/*
 * Shows in the card's header whether the hosted service can be used, and offers a new check.
 * Billing is looked at first and the check result second, so a stored result has no effect while
 * the account has no billing.
 */
import type { ModelProvider } from "../../../../contract";
import type { ApiKeyValidationState } from "../../../catalogue";
import { useAuthStore } from "../../../core";
import { useTranslation } from "../../../i18n";
import { IconButton, RefreshIcon } from "../../../kit";
import { validateApiKey } from "../../keys/typedKeys";
import { KeyMark } from "./KeyMark";

interface HostedServiceStatusProps {
  provider: ModelProvider;
  state: ApiKeyValidationState;
}

/** The hosted service needs no key from the user, only a paying account. */
export function HostedServiceStatus({ provider, state }: HostedServiceStatusProps) {
  const { t } = useTranslation();
  const hasBilling = useAuthStore((account) => account.hasBilling);
  // Without billing there is no refresh button either, since a check of the key couldn't change
  // this mark.
  if (!hasBilling)
    return <KeyMark kind="invalid" tooltip={t("settings:models.provider.tooltip.billingRequired")} />;
  // Any status but "invalid" gets the valid mark, so "idle" and "loading" don't show as a fault. A
  // click does nothing while the provider has no key.
  return (
    <>
      {state.status === "invalid" ? (
        <KeyMark
          kind="invalid"
          tooltip={state.message || t("settings:models.provider.error.apiKeyInvalid")}
        />
      ) : (
        <KeyMark kind="valid" tooltip={t("settings:models.provider.tooltip.connectedToVantre")} />
      )}
      <IconButton
        icon={RefreshIcon}
        iconSize={14}
        label={t("settings:models.provider.tooltip.verifyConnection")}
        disabled={state.status === "loading"}
        onClick={() => provider.apiKey && void validateApiKey(provider.id)}
      />
    </>
  );
}
