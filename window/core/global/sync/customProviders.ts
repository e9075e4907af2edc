/*
 * Writes the user's own providers to the host's settings under "customProviders", after removing
 * the API key from each. All calls share one debounced writer, which notes the list in
 * `customProvidersEchoes` and then sends it.
 */
import type { ModelProvider } from "../../../../contract";
import { debounceLatest } from "../../debounceLatest";
import { getStoreApi } from "../../settings/host";
import { createWriteEchoRecorder } from "./writeEchoes";

export type StoredProvider = Omit<ModelProvider, "apiKey">;

export const customProvidersEchoes = createWriteEchoRecorder();

const write = debounceLatest(
  (providers: StoredProvider[]) => {
    // Recorded before the write starts, so that the entry already exists when the host reports the
    // change back.
    customProvidersEchoes.record(providers);
    getStoreApi()
      ?.set("customProviders", providers)
      .catch(() => {});
  },
  300,
  2000,
);

export const isCustomProvider = (provider: ModelProvider): boolean =>
  !provider.isPredefined && !provider.isVantreProvider;

/** Stores the user's own providers, soon and without their keys. */
export const persistCustomProviders = (providers: readonly ModelProvider[]): void =>
  write(providers.filter(isCustomProvider).map(({ apiKey: _, ...stored }) => stored));

if (typeof window !== "undefined") window.addEventListener?.("beforeunload", write.flush);
