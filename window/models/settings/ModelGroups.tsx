/*
 * Renders models as option groups, one per provider, for use inside a select. The select's own
 * value must be built with the same function as the options' values, or no option matches it.
 */
import type { ModelProvider, ProviderModel } from "../../../contract";
import { localizeModelTier, localizeProviderName } from "../../catalogue";
import { useTranslation } from "../../i18n";

export interface OfferedByProvider {
  provider: ModelProvider;
  models: ProviderModel[];
}

/**
 * The provider is part of the value because two providers can offer the same model id.
 */
export const toModelValue = (providerId: string, modelId: string): string => `${providerId}::${modelId}`;

export function ModelGroups({ offered }: { offered: readonly OfferedByProvider[] }) {
  const { t } = useTranslation();
  return offered.map(({ provider, models }) => (
    <optgroup
      key={provider.id}
      label={t("settings:models.providerModels", { provider: localizeProviderName(provider) })}
    >
      {models.map((model) => (
        <option key={model.id} value={toModelValue(provider.id, model.id)}>
          {localizeModelTier(model.displayName || model.name)}
        </option>
      ))}
    </optgroup>
  ));
}
