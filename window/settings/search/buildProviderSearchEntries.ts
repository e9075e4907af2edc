/*
 * Turns each model provider into a search entry that leads to the models tab.
 */
import type { ModelProvider } from "../../../contract";
import { SettingsTab } from "../settingsTabs";
import type { SettingsSearchEntry } from "./searchEntries";

/**
 * The id has to match the element of the provider's section, because `findSettings` leaves out
 * entries whose id isn't in the document.
 */
export const buildProviderSearchEntries = (providers: readonly ModelProvider[]): SettingsSearchEntry[] =>
  providers.map(({ id, name, isLocal, isVantreProvider }) => ({
    id: `setting-provider-${id}`,
    tab: SettingsTab.MODELS,
    label: name,
    section: "Models & Providers",
    keywords: [
      "provider",
      "api key",
      "model",
      "endpoint",
      name.toLowerCase(),
      ...(isLocal ? ["local", "server", "ollama", "lm studio", "vllm", "llama.cpp", "localai"] : []),
      ...(isVantreProvider ? ["vantre", "built-in"] : []),
    ],
  }));
