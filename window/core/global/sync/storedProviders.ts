import {
  changesBetween,
  type ModelProvider,
  type ProviderChanges,
  readProviders,
  withChanges,
} from "../../../../contract";
import { LOCAL_PROVIDER } from "../../../catalogue";
import { LogCategory, logger } from "../../../logger";
import { debounceLatest } from "../../debounceLatest";
import { initialSettings } from "../../settings/host";
import { isSameValue } from "../isSameValue";

/**
 * The host stores the user's own providers and the settings of the local server. Each window soon sends its
 * changes. Until then, they take precedence over the host's data.
 */

/** the host's latest data */
let told = readProviders(initialSettings().customProviders);
const onTheWay = new Set<ProviderChanges>();
const known = (): ModelProvider[] => [...onTheWay].reduce(withChanges, told);

const isCustom = ({ isPredefined, isVantreProvider }: ModelProvider): boolean =>
  !isPredefined && !isVantreProvider;

const storedPart = (providers: readonly ModelProvider[]): ModelProvider[] =>
  providers.filter(
    (provider) =>
      isCustom(provider) || (provider.isLocal && !isSameValue({ ...provider, apiKey: "" }, LOCAL_PROVIDER)),
  );

const send = debounceLatest(
  async (providers: readonly ModelProvider[]) => {
    const changes = changesBetween(known(), storedPart(providers));
    const host = globalThis.window?.hostAPI;
    if (!changes || !host) return;
    onTheWay.add(changes);
    try {
      await host.changeProviders(changes);
      told = withChanges(told, changes);
    } catch (error) {
      // Failed changes are sent again with the next change.
      logger.warn(LogCategory.STORE_SYNC, "Failed to store providers: {}", String(error));
    } finally {
      onTheWay.delete(changes);
    }
  },
  300,
  2000,
);

export const storeProviders = (providers: readonly ModelProvider[]): void => send(providers);

if (typeof window !== "undefined") window.addEventListener?.("beforeunload", send.flush);

/** Combines the host's new data with the window's list. */
export function takeStoredProviders(value: unknown, current: readonly ModelProvider[]): ModelProvider[] {
  const unsent = changesBetween(known(), storedPart(current));
  told = readProviders(value);
  const stored = unsent ? withChanges(known(), unsent) : known();
  // The local server starts from its defaults, so that settings removed in another window disappear here.
  const builtIn = current
    .filter((provider) => !isCustom(provider))
    .map((provider) => (provider.id === LOCAL_PROVIDER.id ? LOCAL_PROVIDER : provider));
  return withStoredProviders(builtIn, stored).map((provider) => {
    // Unchanged providers stay the same objects, so that they aren't redrawn.
    const before = current.find(({ id }) => id === provider.id);
    const same = before && { ...provider, apiKey: before.apiKey };
    return before && isSameValue(before, same) ? before : provider;
  });
}

/** The built-in providers, followed by the user's own. */
export const withStoredProviders = (
  builtIn: readonly ModelProvider[],
  stored: readonly ModelProvider[] = told,
): ModelProvider[] => [
  ...builtIn.map((provider) => {
    const own = provider.isLocal && stored.find(({ id }) => id === provider.id);
    return own ? { ...provider, ...own } : provider;
  }),
  ...stored.filter(({ id }) => !builtIn.some((provider) => provider.id === id)),
];
