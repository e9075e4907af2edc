/*
 * Lays out the settings of one provider and chooses its parts by the kind of provider. The check
 * result and the expanded flag come from the global store, by provider id, and are handed down as
 * props. The parts don't report back: they write to the store or call actions, and the card is
 * drawn again from the new state. Sorting is the exception, as its state belongs to the parent and
 * changes through onSort.
 */
import { memo } from "react";
import type { ModelProvider } from "../../../../contract";
import { type ApiKeyValidationState, localizeProviderName } from "../../../catalogue";
import { useAuthStore, useGlobalStore, useUpdateProviderFields } from "../../../core";
import { useTranslation } from "../../../i18n";
import { Button, InfoIcon, PlusIcon, SettingContainer, SettingsEditableField, Tooltip } from "../../../kit";
import { ProviderModelTable } from "../modelTable/ProviderModelTable";
import { nextSort, type SortState } from "../modelTable/sortModels";
import { addModel } from "../providerActions";
import { DeleteProvider } from "./DeleteProvider";
import { HostedServiceStatus } from "./HostedServiceStatus";
import { KeyField } from "./KeyField";
import { LocalServerFields } from "./LocalServerFields";
import { ModelsButton } from "./ModelsButton";
import styles from "./ProviderCard.module.css";
import { UrlField } from "./UrlField";

interface ProviderCardProps {
  provider: ModelProvider;
  /**
   * Names the provider it applies to, so that one value can serve several cards. Null means no
   * column has been sorted yet.
   */
  sort: SortState | null;
  /**
   * Receives the finished next state, which nextSort works out from the current sort, this
   * provider's id and the clicked column.
   */
  onSort: (sort: SortState) => void;
  /** the user has just added it */
  isNew: boolean;
}

/**
 * Used for a provider with no check result in the store. As a constant, it is the same object on
 * each render.
 */
const UNCHECKED: ApiKeyValidationState = { status: "idle" };

/** One provider: its address and key, whether they work, and its models. */
export const ProviderCard = memo(({ provider, sort, onSort, isNew }: ProviderCardProps) => {
  const { t } = useTranslation();
  const state = useGlobalStore((store) => store.apiKeyValidationStatus[provider.id]) ?? UNCHECKED;
  const isOpen = useGlobalStore((store) => store.expandedProviders[provider.id] === true);
  // The flag alone isn't enough: it can be set before any models have loaded, and an empty table
  // shouldn't widen the card.
  const isExpanded = isOpen && provider.models.length > 0;
  const isCustom = !provider.isPredefined;
  // If the provider has no list of models, the card says so and lets the user add some.
  const isToldToAdd = state.severity === "info" && !state.isOutage;
  // A predefined provider that isn't local never gets the button. A custom one with three models
  // shows it when expanded, and when collapsed only if the check says to add some. With no models
  // it always shows.
  const canAddModels =
    (isCustom || provider.isLocal) && (isExpanded || !provider.models.length || isToldToAdd);
  // The order of the choices matters: a local provider gets the port fields even if it is also the
  // hosted one, and the key field is left for the rest. The address field depends only on the
  // provider being custom, so it can appear above any of them. An undefined data-expanded leaves
  // the attribute out, where false would be written as text.
  return (
    <SettingContainer
      id={`setting-provider-${provider.id}`}
      aria-label={localizeProviderName(provider)}
      className={styles.card}
      data-expanded={isExpanded || undefined}
    >
      <header className={styles.header}>
        <h3 className={styles.name}>
          <ProviderName provider={provider} />
        </h3>
        {provider.isVantreProvider && <HostedServiceStatus provider={provider} state={state} />}
        {provider.isLocal && (
          <Tooltip content={t("settings:models.provider.tooltip.supportedApi")} direction="bottom">
            <InfoIcon size={14} className={styles.hint} />
          </Tooltip>
        )}
        <span className={styles.actions}>
          <ModelsButton provider={provider} isValidating={state.status === "loading"} />
          {isCustom && <DeleteProvider provider={provider} />}
        </span>
      </header>
      {isCustom && <UrlField provider={provider} autoFocus={isNew} />}
      {provider.isLocal ? (
        <LocalServerFields provider={provider} state={state} />
      ) : provider.isVantreProvider ? (
        <BillingButton />
      ) : (
        <KeyField provider={provider} state={state} />
      )}
      {isExpanded && (
        <ProviderModelTable
          provider={provider}
          sort={sort}
          onSort={(column) => onSort(nextSort(sort, provider.id, column))}
        />
      )}
      {canAddModels && (
        <Button variant="quiet" className={styles.add} onClick={() => addModel(provider)}>
          <PlusIcon size={14} /> {t("settings:models.provider.button.addModel")}
        </Button>
      )}
    </SettingContainer>
  );
});

/**
 * A predefined provider has a fixed, localized name, while the name of a custom one can be edited.
 */
function ProviderName({ provider }: { provider: ModelProvider }) {
  const { id, name, isPredefined } = provider;
  const { t } = useTranslation();
  const updateProviderFields = useUpdateProviderFields();
  // A name is stored without spaces at its ends. A blank one is dropped, so the stored name stays.
  return isPredefined ? (
    localizeProviderName(provider)
  ) : (
    <SettingsEditableField
      value={name}
      placeholder={t("settings:models.provider.placeholder.providerName")}
      onChange={(changed) => changed.trim() && updateProviderFields(id, { name: changed.trim() })}
    />
  );
}

/**
 * Takes the place of the key field for the hosted service and disappears once the account has
 * billing.
 */
function BillingButton() {
  const { t } = useTranslation();
  const { hasBilling, openBillingPortal } = useAuthStore();
  if (hasBilling) return null;
  return (
    <Button variant="primary" onClick={() => void openBillingPortal()}>
      {t("settings:models.provider.button.addBilling")}
    </Button>
  );
}
