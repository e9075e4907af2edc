/*
 * Builds the list of entries that the settings search looks through. It joins three sources: the
 * fixed entries, those whose label and section come from the text catalogue, and those made from
 * the user's providers. Keywords of the translated entries stay in English whatever the language,
 * so they match English queries only.
 */
import { useMemo } from "react";
import type { ModelProvider } from "../../../contract";
import type { Translate } from "../../i18n";
import { useTranslation } from "../../i18n";
import { SettingsTab } from "../settingsTabs";
import { buildProviderSearchEntries } from "./buildProviderSearchEntries";
import { SETTINGS_SEARCH_ENTRIES, type SettingsSearchEntry } from "./searchEntries";

/** Settings that the search names in the language of the interface. */
const translatedEntries = (t: Translate): SettingsSearchEntry[] => [
  {
    id: "setting-helper-model",
    tab: SettingsTab.MODELS,
    label: t("settings:models.helperModel.title"),
    section: t("settings:models.advanced.title"),
    keywords: [
      "merge",
      "lightweight",
      "LLM",
      "analyze",
      "tab names",
      "SWE-bench",
      "score",
      "code map",
      "naming",
    ],
  },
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
    id: "setting-models",
    tab: SettingsTab.MODELS,
    label: t("settings:models.addProvider"),
    section: t("settings:tabs.models.alt"),
    keywords: ["add", "provider", "endpoint", "api", "custom"],
  },
  {
    id: "setting-hooks",
    tab: SettingsTab.HOOKS,
    label: t("settings:tabs.hooks"),
    section: t("settings:tabs.advanced"),
    keywords: ["hooks", "hook", "automation", "lifecycle", "advanced"],
  },
];

/**
 * The list is memoized and rebuilt when t or providers is a new reference, so a caller that
 * creates the array anew on each render loses the benefit. The order matters if the list goes to
 * matchSettings: its sort is stable, so among equally good matches fixed entries come first, then
 * translated ones, then providers. The length matters there too, because the limit for common
 * words is a share of it.
 */
export function useSearchIndex(providers: readonly ModelProvider[]): readonly SettingsSearchEntry[] {
  const { t } = useTranslation();
  return useMemo(
    () => [...SETTINGS_SEARCH_ENTRIES, ...translatedEntries(t), ...buildProviderSearchEntries(providers)],
    [t, providers],
  );
}
