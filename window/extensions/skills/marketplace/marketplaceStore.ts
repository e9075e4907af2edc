/*
 * Holds the state of the marketplace: the current search, the snapshots of installed skills and
 * the progress of updates. A search passes through `request`, which numbers it, asks the host and
 * writes the answer to the store, unless a newer search or a reset has come in between. Snapshots
 * outlive a reset and are written to local storage by a subscription whenever their object is
 * replaced. The same entry also holds the counts of last seen skills, which live in the skills
 * store.
 */
import { create } from "zustand";
import type { MarketplaceSkill, RegistryErrorReason, RegistrySearchAnswer } from "../../../../contract";
import { writeLocalStorage } from "../../../core";
import { toSkillErrorText, useSkillsStore, warnOf } from "../skillsStore";

const MARKETPLACE_PAGE_SIZE = 30;
const MARKETPLACE_MAX_RESULTS = 500;
const STORAGE_KEY = "vantre-skills-marketplace";

interface SearchState {
  /** empty for the featured list */
  query: string;
  results: MarketplaceSkill[];
  loading: boolean;
  loadingMore: boolean;
  error?: string;
  errorReason?: RegistryErrorReason;
  stale: boolean;
  cachedAt?: number;
  featured: boolean;
  /**
   * The limit of the last request that gave results. Loading more adds a page to it.
   */
  requestedLimit: number;
  hasMore: boolean;
  /**
   * Becomes true with the first answer to an empty query, even a failed one, so
   * `loadFeaturedMarketplace` doesn't ask again until a reset.
   */
  featuredAttempted: boolean;
}

interface MarketplaceState extends SearchState {
  /** the registry's latest data on installed skills, by id; used to find updates */
  installedSnapshots: Record<string, MarketplaceSkill | undefined>;
  lastUpdateCheckAt?: number;
  checkingUpdates: boolean;
  updatingAll: boolean;
  updateErrors: string[];
}

/**
 * The undefined fields must be listed, because `set` merges: a key left out would keep its old
 * value after a reset.
 */
const NO_SEARCH: SearchState = {
  query: "",
  results: [],
  loading: false,
  loadingMore: false,
  error: undefined,
  errorReason: undefined,
  stale: false,
  cachedAt: undefined,
  featured: true,
  requestedLimit: MARKETPLACE_PAGE_SIZE,
  hasMore: true,
  featuredAttempted: false,
};

function readSaved() {
  try {
    // Text that isn't JSON throws, as does a stored null when `state` is read from it. Both end in
    // an empty object, so the defaults below apply.
    return JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "").state ?? {};
  } catch {
    return {};
  }
}

const saved = readSaved();

export const useMarketplaceStore = create<MarketplaceState>()(() => ({
  ...NO_SEARCH,
  installedSnapshots: saved.installedSnapshots ?? {},
  lastUpdateCheckAt: saved.lastUpdateCheckAt,
  checkingUpdates: false,
  updatingAll: false,
  updateErrors: [],
}));

const { getState: get, setState: set } = useMarketplaceStore;

/** Search results aren't saved here, because the host caches them. */
function save(): void {
  const { installedSnapshots, lastUpdateCheckAt } = get();
  const { sourceLastSeenCount } = useSkillsStore.getState();
  try {
    writeLocalStorage(
      STORAGE_KEY,
      JSON.stringify({ state: { installedSnapshots, lastUpdateCheckAt, sourceLastSeenCount }, version: 2 }),
    );
  } catch (error) {
    warnOf("save")(error);
  }
}

// Counts already in the skills store win over saved ones. This runs before the subscriptions
// below, so restoring the counts doesn't write them back.
useSkillsStore.setState(({ sourceLastSeenCount }) => ({
  sourceLastSeenCount: { ...saved.sourceLastSeenCount, ...sourceLastSeenCount },
}));
useSkillsStore.subscribe((now, before) => now.sourceLastSeenCount !== before.sourceLastSeenCount && save());
useMarketplaceStore.subscribe(
  (now, before) => now.installedSnapshots !== before.installedSnapshots && save(),
);

/**
 * Keeps only results whose name or slug is a key in the lockfile, so browsing doesn't fill the
 * storage. New entries replace older ones with the same id.
 */
export function keepSnapshots(results: MarketplaceSkill[]): void {
  const { skills } = useSkillsStore.getState().lockfile;
  const installed = results.filter(({ name, slug }) => name in skills || slug in skills);
  set({
    installedSnapshots: {
      ...get().installedSnapshots,
      ...Object.fromEntries(installed.map((one) => [one.id, one])),
    },
  });
}

/**
 * Turns a rejected call into an answer with an `errorReason`, so callers handle one shape and need
 * no catch.
 */
export const askRegistry = (query: string, limit: number): Promise<RegistrySearchAnswer> =>
  window.hostAPI.skills
    .searchRegistry(query, limit)
    .catch((error) => ({ errorReason: "unknown", errorMessage: toSkillErrorText(error) }));

/** Identifies the latest search. Responses to older ones are ignored. */
let latestSearch = 0;

/** The registry has no pages, so a higher limit returns the whole list again. Only new entries are added to `shown`. */
async function request(query: string, limit: number, shown: MarketplaceSkill[]): Promise<void> {
  const search = ++latestSearch;
  const {
    skills = [],
    featured = false,
    stale = false,
    cachedAt,
    errorReason,
    errorMessage,
  } = await askRegistry(query, limit);
  // Returns before the loading flags are touched, since they now belong to the newer search.
  if (search !== latestSearch) return;
  set({
    loading: false,
    loadingMore: false,
    errorReason,
    stale,
    cachedAt,
    ...(!query && { featuredAttempted: true }),
  });
  // A failure leaves `results`, `hasMore` and `requestedLimit` alone, so the next attempt asks for
  // the same limit. If there are skills despite the error, they are shown.
  if (errorReason && !stale && !skills.length) return set({ error: errorMessage ?? "search failed" });
  const added = skills.filter(({ id }) => !shown.some((one) => one.id === id));
  const results = [...shown, ...added];
  // With a limit of 60, 45 skills mean that the registry has no more. A full answer without new
  // entries also ends the list, or loading more would go on without effect.
  const hasMore = skills.length >= limit && added.length > 0 && limit < MARKETPLACE_MAX_RESULTS;
  set({ results, featured, hasMore, requestedLimit: limit, error: undefined });
  keepSnapshots(added);
}

export function searchMarketplace(query: string, { clearResults = false } = {}): Promise<void> {
  // `loadingMore` is cleared because this search makes the answer to a running request for more
  // obsolete. Old results stay visible while loading, unless `clearResults` is set.
  set({ query, loading: true, loadingMore: false, error: undefined, ...(clearResults && { results: [] }) });
  return request(query, MARKETPLACE_PAGE_SIZE, []);
}

export function loadFeaturedMarketplace(): void {
  if (!get().featuredAttempted) searchMarketplace("");
}

export async function loadMoreMarketplace(): Promise<void> {
  const { query, results, requestedLimit, loading, loadingMore, hasMore } = get();
  if (loading || loadingMore || !hasMore) return;
  set({ loadingMore: true });
  // The limit grows from 30 to 60 and so on up to 480, then to 500 instead of 510.
  await request(query, Math.min(requestedLimit + MARKETPLACE_PAGE_SIZE, MARKETPLACE_MAX_RESULTS), results);
}

const previews = new Map<string, Promise<string | null>>();

export function resetMarketplaceSearch(): void {
  // Raising the number makes an answer still on its way count as old, so it can't fill the store
  // after the reset.
  latestSearch++;
  previews.clear();
  set(NO_SEARCH);
}

/** Previews are cached only until the marketplace is closed, because the skill may change later. */
export function loadMarketplacePreview({
  id,
  ownerRepo,
  slug,
  ref,
}: MarketplaceSkill): Promise<string | null> {
  const read = async () => {
    const answer = await window.hostAPI.skills.getReadmePreview(ownerRepo, slug, ref).catch(() => ({}));
    if ("markdown" in answer) return answer.markdown;
    // Runs after an await, and so after the promise was put into the map below. A failed read is
    // thus forgotten and the next call tries again.
    previews.delete(id);
    return null;
  };
  const preview = previews.get(id) ?? read();
  previews.set(id, preview);
  return preview;
}
