/*
 * Joins what the registry returned with what the lockfile says is installed, and derives the rows
 * of the marketplace list from both. Both sides meet at the id `ownerRepo/slug`, which
 * `registryId` builds for lockfile sources and which is compared with the id of a search result.
 * These functions store nothing, so callers pass in the current results, snapshots and lockfile.
 */
import type { MarketplaceSkill, SkillLockEntry, SkillSource, SkillsLockfile } from "../../../../contract";
import { formatDecimal } from "../../../i18n";
import { lockEntries } from "../skillsStore";

export type RegistrySource = Extract<SkillSource, { kind: "registry" }>;
export type RegistryInstall = SkillLockEntry & { name: string; source: RegistrySource };

export const registryInstalls = (lockfile: SkillsLockfile): RegistryInstall[] =>
  lockEntries(lockfile).filter((entry): entry is RegistryInstall => entry.source.kind === "registry");

export const registryId = ({ ownerRepo, slug }: { ownerRepo: string; slug: string }): string =>
  `${ownerRepo}/${slug}`;

export const sourceOf = ({ ownerRepo, slug }: MarketplaceSkill): RegistrySource => ({
  kind: "registry",
  skillId: registryId({ ownerRepo, slug }),
  ownerRepo,
  slug,
});

/**
 * A value missing on either side counts as no difference, so incomplete data doesn't announce an
 * update. There is no ordering of versions: any two unequal values differ.
 */
const differ = (a?: string, b?: string) => Boolean(a && b && a !== b);

/** Compares commits and versions only if both sides have them. */
export const marketplaceInstallState = (result: MarketplaceSkill, installed: SkillLockEntry | undefined) =>
  !installed
    ? "fresh"
    : differ(result.sha, installed.installedRef) || differ(result.version, installed.version)
      ? "update"
      : "installed";

export interface MarketplaceRow extends MarketplaceSkill {
  installed?: RegistryInstall;
  /** the skill isn't among the results, so its preview is read from disk */
  isFromLockfile?: boolean;
}

/** Without a query, the installed skills come first, even if the registry didn't list them. */
export function marketplaceRows(
  query: string,
  results: MarketplaceSkill[],
  snapshots: Record<string, MarketplaceSkill | undefined>,
  lockfile: SkillsLockfile,
): { installed: MarketplaceRow[]; other: MarketplaceRow[] } {
  // Computed once, because the filter for `unlisted` compares these entries by identity.
  const installs = registryInstalls(lockfile);
  const rows = results.map((result) => ({
    ...result,
    installed: installs.find(({ source }) => registryId(source) === result.id),
  }));
  // A search keeps the registry's order in a single list. Its rows still carry `installed`, so
  // they can show their state.
  if (query) return { installed: [], other: rows };
  // A result takes only the first install with its id. If a skill is installed in two scopes, the
  // second install therefore gets a row of its own here.
  const unlisted = installs
    .filter((install) => !rows.some(({ installed }) => installed === install))
    .map((install): MarketplaceRow => {
      const { name, scope, source, version, installedRef } = install;
      // The snapshot has the registry's newer data. Without one, the version and commit of the
      // install stand in, so the row compares as installed and not as an update.
      const known = snapshots[registryId(source)] ?? {
        ownerRepo: source.ownerRepo,
        slug: source.slug,
        description: "",
        version,
        sha: installedRef,
      };
      // The scope in the id keeps two installs of one skill apart, and the prefix keeps them apart
      // from a listed result.
      return { ...known, id: `lockfile:${name}:${scope}`, name, installed: install, isFromLockfile: true };
    });
  return {
    installed: [...rows.filter(({ installed }) => installed), ...unlisted],
    other: rows.filter(({ installed }) => !installed),
  };
}

/**
 * 999 stays as it is, while 1500 is formatted as 1.5 with a "k".
 */
export const formatInstallCount = (count: number): string =>
  count >= 1000 ? `${formatDecimal(count / 1000, 1)}k` : String(count);
