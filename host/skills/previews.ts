import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { cloneRepository, type Repository } from "./install/repository";
import { checkSource, remoteOf } from "./install/skillSource";

const KEPT_MS = 5 * 60_000;

/**
 * Lets the user read the SKILL.md of a skill before installing it. For this, the skill's git repository is cloned. The
 * clone is kept for some minutes, since many skills share a repository.
 */
export function createPreviews() {
  const clones = new Map<string, { repository: Promise<Repository>; drop(): Promise<void> }>();

  function cloneOf(ownerRepo: string, ref: string | undefined): Promise<Repository> {
    const key = `${ownerRepo} ${ref}`;
    const known = clones.get(key);
    if (known) return known.repository;
    const folder = mkdtemp(join(tmpdir(), "vantre-skill-"));
    const repository = folder.then((path) => cloneRepository(remoteOf(ownerRepo), ref, path));
    const drop = async () => {
      clearTimeout(timer);
      clones.delete(key);
      await folder.then((path) => rm(path, { recursive: true, force: true })).catch(() => {});
    };
    const timer = setTimeout(drop, KEPT_MS).unref();
    repository.catch(drop);
    clones.set(key, { repository, drop });
    return repository;
  }

  return {
    async read(ownerRepo: string, slug: string, ref?: string): Promise<string> {
      checkSource({ kind: "github", ownerRepo, ref });
      const repository = await cloneOf(ownerRepo, ref);
      return repository.skillText(await repository.folderOf(slug));
    },
    close: () => Promise.all([...clones.values()].map(({ drop }) => drop())),
  };
}
