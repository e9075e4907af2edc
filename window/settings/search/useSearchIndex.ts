import type { TFunction } from "i18next";
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import type { ModelProvider } from "../../../contract";
import { SettingsTab } from "../settingsTabs";
import { buildProviderSearchEntries } from "./buildProviderSearchEntries";
import { SETTINGS_SEARCH_ENTRIES, type SettingsSearchEntry } from "./searchEntries";

/** Settings that the search names in the language of the interface. */
const translatedEntries = (t: TFunction): SettingsSearchEntry[] => [
  {
    id: "setting-subagent-model",
    tab: SettingsTab.MODELS,
    label: t("settings:models.subagentModel.title"),
    section: t("settings:models.advanced.title"),
    keywords: ["subagent", "helper", "inherit", "override", "reasoning", "advanced"],
  },
  {
    id: "setting-subagent-max-concurrent",
    tab: SettingsTab.MODELS,
    label: t("settings:models.subagentConcurrency.title"),
    section: t("settings:models.advanced.title"),
    keywords: ["subagent", "parallel", "concurrent", "concurrency", "queue", "at once", "advanced"],
  },
  {
    id: "setting-subagent-max-turns",
    tab: SettingsTab.MODELS,
    label: t("settings:models.subagentLimit.title"),
    section: t("settings:models.advanced.title"),
    keywords: ["subagent", "max turns", "tool calls", "limit", "advanced"],
  },
  {
    id: "setting-hooks",
    tab: SettingsTab.HOOKS,
    label: t("settings:tabs.hooks"),
    section: t("settings:tabs.advanced"),
    keywords: ["hooks", "hook", "automation", "lifecycle", "advanced"],
  },
];

/** Everything that the settings search can find. */
export function useSearchIndex(providers: readonly ModelProvider[]): readonly SettingsSearchEntry[] {
  const { i18n } = useTranslation();
  const language = i18n.resolvedLanguage ?? "en";
  return useMemo(
    () => [
      ...SETTINGS_SEARCH_ENTRIES,
      ...translatedEntries(i18n.getFixedT(language)),
      ...buildProviderSearchEntries(providers),
    ],
    [i18n, language, providers],
  );
}
