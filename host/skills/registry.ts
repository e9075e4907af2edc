/*
 * Queries the skill registry over HTTP and keeps its answers in memory and in
 * `skills-registry.json` as a fallback. `search` loads the stored answers once, asks the registry,
 * stores the cleaned results and then adds commits for skills that are installed. When asking
 * fails, it returns the kept answer marked as stale together with a reason, so callers receive
 * such failures as data and not as exceptions.
 */
import { join } from "node:path";
import {
  isRecord,
  type MarketplaceSkill,
  type RegistryErrorReason,
  type RegistrySearchAnswer,
} from "../../contract";
import { hostFetch } from "../network/hostFetch";
import { createSaver } from "../storage/createSaver";
import { readRecordFile } from "../storage/readRecordFile";
import { newestCommit } from "./install/repository";
import { isValidSource, remoteOf } from "./install/skillSource";
import type { SkillRecords } from "./skillRecords";

const ANSWER_MS = 10_000;
const COMMIT_KEPT_MS = 3600_000;
const KEPT_SEARCHES = 30;
/** This word is searched for if the user hasn't typed any, since the registry can't list all skills. */
const BROAD_WORD = "skill";

const registryAddress = () => (process.env.VANTRE_SKILLS_REGISTRY ?? "https://skills.sh").replace(/\/+$/, "");

class RegistryFailure extends Error {
  constructor(
    readonly reason: RegistryErrorReason,
    message: string,
  ) {
    super(message);
  }
}

const text = (value: unknown) => (typeof value === "string" && value ? value : undefined);

function readResult(item: Record<string, unknown>): MarketplaceSkill[] {
  // An id such as `owner/repo/pdf` gives the slug `pdf`. Missing fields become empty strings,
  // which the check below rejects, so the item is dropped.
  const [ownerRepo, slug] = [text(item.source) ?? "", text(item.id)?.split("/").at(-1) ?? ""];
  const id = `${ownerRepo}/${slug}`;
  if (!isValidSource({ kind: "registry", skillId: id, ownerRepo, slug })) return [];
  return [
    {
      id,
      ownerRepo,
      slug,
      name: text(item.name) ?? slug,
      description: text(item.description) ?? "",
      version: text(item.version),
      sha: text(item.sha),
      installs: typeof item.installs === "number" ? item.installs : undefined,
    },
  ];
}

async function ask(query: string, limit: number): Promise<MarketplaceSkill[]> {
  const address = `${registryAddress()}/api/search?${new URLSearchParams({ q: query, limit: String(limit) })}`;
  const answer = await hostFetch(address, { signal: AbortSignal.timeout(ANSWER_MS) }).catch(
    (error: Error) => {
      throw new RegistryFailure("unreachable", error.message || "The registry can't be reached.");
    },
  );
  const body = await answer.text();
  const reason = answer.status === 429 ? "rate-limited" : answer.status >= 500 ? "server-error" : "unknown";
  if (!answer.ok) throw new RegistryFailure(reason, `The registry answered ${answer.status}.`);
  const { skills } = JSON.parse(body);
  if (!Array.isArray(skills)) throw new Error("The registry's answer holds no skills.");
  // Results with the same id collapse into one: the Map keeps the place of the first and the
  // content of the last.
  return [
    ...new Map(
      skills
        .filter(isRecord)
        .flatMap(readResult)
        .map((skill) => [skill.id, skill]),
    ).values(),
  ];
}

/** Searches for skills in an online registry. If that fails, the last results of the same search are returned. */
export function createRegistry(dataDir: string, records: SkillRecords) {
  const path = join(dataDir, "skills-registry.json");
  type Kept = Map<string, { skills: MarketplaceSkill[]; cachedAt: number }>;
  let reading: Promise<Kept> | undefined;
  let kept: Kept = new Map();
  const save = createSaver(path, () => JSON.stringify(Object.fromEntries(kept)));
  const commits = new Map<string, { at: number; commit: Promise<string | undefined> }>();

  function commitOf(ownerRepo: string): Promise<string | undefined> {
    // A repository that hasn't been asked yet counts as asked in 1970, so it's looked up at once.
    // The promise is stored, not its result, so parallel calls share one lookup. A failed lookup
    // is also kept for the hour, as undefined.
    if (Date.now() - (commits.get(ownerRepo)?.at ?? 0) > COMMIT_KEPT_MS)
      commits.set(ownerRepo, {
        at: Date.now(),
        commit: newestCommit(remoteOf(ownerRepo)).catch(() => undefined),
      });
    return commits.get(ownerRepo)?.commit as Promise<string | undefined>;
  }

  /**
   * Adds the newest commit to those results that are already installed, so that the user sees if there is an update.
   */
  function withCommits(skills: MarketplaceSkill[]): Promise<MarketplaceSkill[]> {
    const installed = new Set(
      records
        .allLocks()
        .map(({ source }) => source.kind === "registry" && `${source.ownerRepo}/${source.slug}`),
    );
    return Promise.all(
      skills.map(async (skill) =>
        skill.sha || !installed.has(skill.id) ? skill : { ...skill, sha: await commitOf(skill.ownerRepo) },
      ),
    );
  }

  return {
    async search(query: string, limit = 30): Promise<RegistrySearchAnswer> {
      reading ??= readRecordFile(path, () => {}).then((stored) => new Map(Object.entries(stored)) as Kept);
      kept = await reading;
      // A single letter is treated like an empty query: `a` searches for BROAD_WORD and shares the
      // key `q:`.
      const featured = query.trim().length < 2;
      const key = `q:${featured ? "" : query.trim()}`;
      try {
        const skills = await ask(featured ? BROAD_WORD : query.trim(), limit);
        if (featured) skills.sort((a, b) => (b.installs ?? 0) - (a.installs ?? 0));
        // Deleting first moves the key to the end, since a Map leaves a key in its old place when
        // it's set again. So the keys run from oldest to newest, which the trimming below relies
        // on.
        kept.delete(key);
        kept.set(key, { skills, cachedAt: Date.now() });
        // With 31 keys, the slice holds just the oldest one. The featured list under `q:` stays
        // even when it's the oldest.
        for (const old of [...kept.keys()].slice(0, -KEPT_SEARCHES)) if (old !== "q:") kept.delete(old);
        save().catch(() => {});
        // Commits are added to copies after storing, so the saved results hold only what the
        // registry sent.
        return { skills: await withCommits(skills), featured };
      } catch (error) {
        const errorReason = error instanceof RegistryFailure ? error.reason : "unknown";
        const known = kept.get(key);
        const cached = known && {
          skills: known.skills.slice(0, limit),
          cachedAt: known.cachedAt,
          stale: true,
        };
        // Without a kept answer, spreading undefined adds nothing, so the result then has no
        // `skills`.
        return { ...cached, featured, errorReason, errorMessage: (error as Error).message };
      }
    },
    /** forgets the newest commit of a repository, since an install may have found a newer one */
    forgetCommit: (ownerRepo: string) => void commits.delete(ownerRepo),
  };
}
