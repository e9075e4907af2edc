/*
 * Lets the user choose what sub-agents run on: the helper model, whatever the main model decides,
 * or one pinned model with a reasoning effort. The choice is stored as a mode and a preset, which
 * are written together and read back into a single select value. Each pair of model and effort is
 * an option of its own.
 */
import { memo, useDeferredValue } from "react";
import type { ProviderModel } from "../../../../contract";
import { localizeModelTier, localizeProviderName, supportsReasoning } from "../../../catalogue";
import {
  useApiKeyValidationStatus,
  useProviders,
  useSetSubagentModelMode,
  useSetSubagentModelPreset,
  useSubagentModelMode,
  useSubagentModelPreset,
} from "../../../core";
import { useTranslation } from "../../../i18n";
import { Select, SettingDescription, SettingRow } from "../../../kit";
import {
  effortsOf,
  findSubagentModels,
  readSubagentValue,
  subagentValueOf,
  toSubagentValue,
} from "./subagentChoices";
import { TitleWithHint } from "./TitleWithHint";

export function SubagentModelSelect() {
  const { t } = useTranslation();
  // Rendered later, because thousands of options would slow down typing in the settings.
  const providers = useDeferredValue(useProviders(), []);
  // The first render has no providers yet, so the select starts with its two fixed options and the
  // models follow in a later render.
  const offered = findSubagentModels(providers, useApiKeyValidationStatus());
  const mode = useSubagentModelMode();
  const pinned = useSubagentModelPreset();
  const setMode = useSetSubagentModelMode();
  const setPinned = useSetSubagentModelPreset();
  // The two fixed values also clear the pinned preset, because the select shows a pinned model in
  // every mode but "llm". A stale preset would hide the choice of "helper".
  const choose = (value: string) => {
    if (value === "mode:helper" || value === "mode:llm") {
      setMode(value === "mode:llm" ? "llm" : "helper");
      setPinned(null);
      return;
    }
    // For "custom:p::m::high" this finds model m among the offered ones of p. If it is no longer
    // there, neither mode nor preset is touched.
    const preset = readSubagentValue(value, offered);
    if (!preset) return;
    setMode("custom");
    setPinned(preset);
  };
  return (
    <>
      <TitleWithHint
        title={t("settings:models.subagentModel.title")}
        hint={t("settings:models.subagentModel.tooltip")}
      />
      <SettingRow>
        <Select
          aria-label={t("settings:models.subagentModel.title")}
          value={mode === "llm" ? "mode:llm" : pinned ? subagentValueOf(pinned, providers) : "mode:helper"}
          onChange={(event) => choose(event.target.value)}
        >
          <option value="mode:helper">{t("settings:models.subagentModel.sameAsHelper")}</option>
          <option value="mode:llm">{t("settings:models.subagentModel.letMainModelDecide")}</option>
          {offered.map(({ provider, models }) => (
            <ModelOptions
              key={provider.id}
              providerId={provider.id}
              providerName={localizeProviderName(provider)}
              models={models}
            />
          ))}
        </Select>
      </SettingRow>
      <SettingDescription>{t("settings:models.subagentModel.description")}</SettingDescription>
    </>
  );
}

interface ModelOptionsProps {
  providerId: string;
  providerName: string;
  models: readonly ProviderModel[];
}

/**
 * The memo compares props by identity, so the provider comes as two strings and the models as an
 * array that should stay the same between renders. A new array would render all of the group's
 * options again.
 */
const ModelOptions = memo(({ providerId, providerName, models }: ModelOptionsProps) => {
  const { t } = useTranslation();
  return (
    <optgroup label={t("settings:models.providerModels", { provider: providerName })}>
      {models.flatMap((model) =>
        effortsOf(model).map((effort) => (
          <option key={`${model.id} ${effort}`} value={toSubagentValue(providerId, model.id, effort)}>
            {localizeModelTier(model.displayName || model.name)}
            {supportsReasoning(model) && ` (${t(`settings:models.subagentModel.effort.${effort}`)})`}
          </option>
        )),
      )}
    </optgroup>
  );
});
