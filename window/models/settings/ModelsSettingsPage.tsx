/*
 * Shows the models page: the advanced settings, a card for each provider and a button that adds a
 * custom one. The sort order lives here and goes to every card, so a change made in one applies to
 * all tables alike.
 */
import { useEffect, useState } from "react";
import { useIsSignInSkipped, useProviders } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, PlusIcon, SettingDescription, SettingsPage } from "../../kit";
import { checkOwnProviders } from "../discovery/refreshStaleProviders";
import { AdvancedModelSettings } from "./advanced/AdvancedModelSettings";
import styles from "./ModelsSettingsPage.module.css";
import type { SortState } from "./modelTable/sortModels";
import { addCustomProvider } from "./providerActions";
import { ProviderCard } from "./providerCard/ProviderCard";

export function ModelsSettingsPage() {
  const { t } = useTranslation();
  const isSignInSkipped = useIsSignInSkipped();
  // The hosted provider needs a sign-in, so it is hidden when the user skipped that.
  const providers = useProviders().filter(({ isVantreProvider }) => !isVantreProvider || !isSignInSkipped);
  const [sort, setSort] = useState<SortState | null>(null);
  // The id returned by addCustomProvider marks its card as new; a further addition moves the mark.
  const [newProviderId, setNewProviderId] = useState<string>();
  // The empty dependency list keeps later renders from starting the check again.
  useEffect(checkOwnProviders, []);
  return (
    <SettingsPage id="setting-models">
      <AdvancedModelSettings />
      <SettingDescription>{t("settings:models.providersDescription")}</SettingDescription>
      <div className={styles.providers}>
        {providers.map((provider) => (
          <ProviderCard
            key={provider.id}
            provider={provider}
            sort={sort}
            onSort={setSort}
            isNew={provider.id === newProviderId}
          />
        ))}
      </div>
      <Button className={styles.add} onClick={() => setNewProviderId(addCustomProvider())}>
        <PlusIcon size={14} /> {t("settings:models.addProvider")}
      </Button>
    </SettingsPage>
  );
}
