import { useMemo } from "react";
import { create } from "zustand";
import {
  EXTERNAL_SKILL_SOURCES,
  type ExternalSkillSource,
  type FailedSkill,
  isCallableSkill,
  type Skill,
  type SkillContent,
  type SkillLockEntry,
  type SkillSourceSwitches,
  type SkillsLockfile,
} from "../../../contract";
import { getHostErrorMessage, getProjectStoreState, LogCategory, logger } from "../../core";

interface SkillsState {
  skills: Skill[];
  failedSkills: FailedSkill[];
  isLoading: boolean;
  error: string | null;
  /**
   * the contents that have been requested, by scope and name; cleared with every new list, because files may have
   * changed
   */
  contents: Map<string, Promise<SkillContent | null>>;
  lockfile: SkillsLockfile;
  sourceEnabled: SkillSourceSwitches;
  /** how many skills a source had when it was last enabled */
  sourceLastSeenCount: Partial<Record<ExternalSkillSource, number>>;
}

/** The installed skills as the host lists them. Every change replaces the list. */
export const useSkillsStore = create<SkillsState>()(() => ({
  skills: [],
  failedSkills: [],
  isLoading: false,
  error: null,
  contents: new Map(),
  lockfile: { version: 2, skills: {} },
  sourceEnabled: {},
  sourceLastSeenCount: {},
}));

const { getState: get, setState: set } = useSkillsStore;
const LONGEST_ERROR = 200;
const FIRST_UPDATE_CHECK_MS = 5000;
export const SKILL_UPDATE_CHECK_INTERVAL_MS = 24 * 3600_000;

export function toSkillErrorText(error: unknown): string {
  const text = getHostErrorMessage(error);
  return text.length > LONGEST_ERROR ? `${text.slice(0, LONGEST_ERROR)}…` : text;
}

export const warnOf = (what: string) => (error: unknown) =>
  logger.warn(LogCategory.SKILLS_STORE, "{} error: {}", what, String(error));

let latestFetch = 0;
let fetching = Promise.resolve();

/** Resolves when the store contains the list that was requested last, also if that happens during the wait. */
export async function skillsLoaded(): Promise<void> {
  for (let awaited: Promise<void> | undefined; awaited !== fetching; ) {
    awaited = fetching;
    await awaited;
  }
}

function fetchWith(list: "getAll" | "reload"): Promise<void> {
  fetching = readList(list);
  return skillsLoaded();
}

async function readList(list: "getAll" | "reload"): Promise<void> {
  const fetch = ++latestFetch;
  set({ isLoading: true, error: null });
  try {
    const api = window.hostAPI.skills;
    const [skills, failedSkills, lockfile, sourceEnabled] = await Promise.all([
      api[list](),
      api.getFailed(),
      api.getLockfile(),
      api.getSourceEnabled(),
    ]);
    if (fetch !== latestFetch) return;
    const sourceLastSeenCount = { ...get().sourceLastSeenCount };
    for (const source of EXTERNAL_SKILL_SOURCES)
      if (sourceEnabled[source] !== false)
        sourceLastSeenCount[source] = skills.filter((skill) => skill.source === source).length;
    set({
      skills,
      failedSkills,
      lockfile,
      sourceEnabled,
      sourceLastSeenCount,
      contents: new Map(),
      isLoading: false,
    });
  } catch (error) {
    if (fetch === latestFetch) set({ isLoading: false, error: toSkillErrorText(error) });
  }
}

export const fetchSkills = () => fetchWith("getAll");
/** The skills of a chat's project, which may not be the one that the window shows. */
export async function skillsOf(projectPath: string | undefined): Promise<Skill[]> {
  if (!projectPath || projectPath === getProjectStoreState()?.currentProjectPath) {
    await skillsLoaded();
    return get().skills;
  }
  // If the list can't be loaded, the turn continues without it.
  const skills = await window.hostAPI.skills.getAll(projectPath).catch(warnOf("skillsOf"));
  return skills ?? [];
}

/** Makes the host read its folders again. */
export const reloadSkills = () => fetchWith("reload");

export const lockEntries = ({ skills }: SkillsLockfile): (SkillLockEntry & { name: string })[] =>
  Object.entries(skills).flatMap(([name, scopes]) =>
    Object.values(scopes).map((entry) => ({ ...entry, name })),
  );

/** Keeps the skills up to date. Checks for updates start only once a skill from the marketplace is installed. */
export function followSkills(): void {
  window.hostAPI.skills.onUpdated(() => void fetchSkills());
  void fetchSkills();
  const check = () =>
    import("./marketplace/skillUpdates")
      .then(({ checkForUpdates }) => checkForUpdates())
      .catch(warnOf("checkForUpdates"));
  const stop = useSkillsStore.subscribe(({ lockfile }) => {
    if (!lockEntries(lockfile).some(({ source }) => source.kind === "registry")) return;
    stop();
    setTimeout(check, FIRST_UPDATE_CHECK_MS);
    setInterval(check, SKILL_UPDATE_CHECK_INTERVAL_MS / 24);
  });
}

/** The names of the skills that a message can call. */
export function useEnabledSkillNames(): ReadonlySet<string> {
  const skills = useSkillsStore((state) => state.skills);
  return useMemo(() => new Set(skills.filter(isCallableSkill).map(({ name }) => name)), [skills]);
}
