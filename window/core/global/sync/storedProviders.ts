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
 * The host keeps the user's own providers, and what the user has set for the server on this machine. A window
 * sends what it has changed, soon after, and lays what it hasn't sent yet over whatever the host tells.
 */

/** as the host told it last */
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
      // What couldn't be stored goes with the next change.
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

/** The window's list after the host has told its own. */
export function takeStoredProviders(value: unknown, current: readonly ModelProvider[]): ModelProvider[] {
  const unsent = changesBetween(known(), storedPart(current));
  told = readProviders(value);
  const stored = unsent ? withChanges(known(), unsent) : known();
  // The local server begins with its defaults again, or a setting that another window has removed would stay.
  const builtIn = current
    .filter((provider) => !isCustom(provider))
    .map((provider) => (provider.id === LOCAL_PROVIDER.id ? LOCAL_PROVIDER : provider));
  return withStoredProviders(builtIn, stored).map((provider) => {
    // An unchanged provider stays the same object, so that it isn't drawn again.
    const before = current.find(({ id }) => id === provider.id);
    const same = before && { ...provider, apiKey: before.apiKey };
    return before && isSameValue(before, same) ? before : provider;
  });
}

/** The providers that everyone has, and the user's own after them. */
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
