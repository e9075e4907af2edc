/*
 * Finds and installs updates for skills that came from the registry. `lookUp` refreshes the
 * snapshot of one skill, and `updatesOf` compares the snapshots with the lockfile, so the list of
 * updates is derived and not stored. Flags in the marketplace store keep a second check or update
 * run from starting beside the first.
 */
import type { MarketplaceSkill, SkillsLockfile } from "../../../../contract";
import { i18n } from "../../../i18n";
import { installFromSource, skillInstallErrorMessage } from "../skillActions";
import { SKILL_UPDATE_CHECK_INTERVAL_MS, useSkillsStore } from "../skillsStore";
import {
  marketplaceInstallState,
  type RegistryInstall,
  registryId,
  registryInstalls,
} from "./marketplaceRows";
import { askRegistry, keepSnapshots, useMarketplaceStore } from "./marketplaceStore";

const LOOKUP_LIMIT = 10;

const { getState: get, setState: set } = useMarketplaceStore;

/** Starts from the installed skills, so that removed skills and those of other projects are never included. */
const updatesOf = (
  lockfile: SkillsLockfile,
  snapshots: Record<string, MarketplaceSkill | undefined>,
): RegistryInstall[] =>
  registryInstalls(lockfile).filter((install) => {
    const newest = snapshots[registryId(install.source)];
    return newest && marketplaceInstallState(newest, install) === "update";
  });

export const useAvailableUpdates = (): RegistryInstall[] =>
  updatesOf(
    useSkillsStore((state) => state.lockfile),
    useMarketplaceStore((state) => state.installedSnapshots),
  );

/** Asks the registry for the latest data on one installed skill, and stores it. */
export async function lookUp(source: RegistryInstall["source"]): Promise<void> {
  // The slug is only a search term, so the exact id must be among the ten results. A stale answer
  // is ignored, and the old snapshot stays.
  const { skills = [], stale } = await askRegistry(source.slug, LOOKUP_LIMIT);
  const found = stale ? undefined : skills.find(({ id }) => id === registryId(source));
  if (!found) return;
  keepSnapshots([found]);
  // Replaces the skill in the shown results too, so that the list and the snapshot agree.
  set(({ results }) => ({ results: results.map((one) => (one.id === found.id ? found : one)) }));
}

/** Checks at most once a day, unless forced. */
export async function checkForUpdates({ force = false } = {}): Promise<void> {
  const { checkingUpdates, lastUpdateCheckAt = 0 } = get();
  if (checkingUpdates || (!force && Date.now() - lastUpdateCheckAt < SKILL_UPDATE_CHECK_INTERVAL_MS)) return;
  // Set before the first await, so a second call returns at once. The saves that the lookups start
  // then already include the new time.
  set({ checkingUpdates: true, lastUpdateCheckAt: Date.now() });
  for (const { source } of registryInstalls(useSkillsStore.getState().lockfile)) await lookUp(source);
  set({ checkingUpdates: false });
}

export async function updateAllSkills(): Promise<void> {
  if (get().updatingAll) return;
  set({ updatingAll: true, updateErrors: [] });
  for (const { name, source, scope } of updatesOf(
    useSkillsStore.getState().lockfile,
    get().installedSnapshots,
  )) {
    const answer = await installFromSource(source, scope);
    // One failure doesn't end the run. Its reason is collected and the next skill follows.
    if ("ok" in answer) continue;
    // An answer with neither `ok` nor `error` is reported as a skill that was edited here.
    const reason =
      "error" in answer
        ? skillInstallErrorMessage(answer, source)
        : i18n.t("settings:skillsSettingsTab.editedHere");
    set({ updateErrors: [...get().updateErrors, `${name}: ${reason}`] });
  }
  await checkForUpdates({ force: true });
  set({ updatingAll: false });
}
