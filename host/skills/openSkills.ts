/**
 * Lists the installed skills. A skill is a text with instructions for agents. It gives them no further rights, even if
 * it lists `allowed-tools`.
 * - `install/` installs and removes skills.
 * - `registry.ts` searches the marketplace.
 * - `skillTools.ts` offers skills to the agent.
 */
import { realpath } from "node:fs/promises";
import { dirname } from "node:path";
import {
  type ExternalSkillSource,
  type FailedSkill,
  hostText,
  isCallableSkill,
  type Skill,
  type SkillsLockfile,
} from "../../contract";
import { isInside } from "../agent/paths/chatPaths";
import type { KnownProjects, Project } from "../storage/knownProjects";
import { createPathWatch } from "../storage/watchPaths";
import type { Threads } from "../threads/threads";
import { tellProject, workingPages } from "../windows/tellProject";
import type { WindowProjects } from "../windows/windowProjects";
import type { Windows } from "../windows/windows";
import type { FoundSkill } from "./readSkills";
import { scanSkills } from "./scanSkills";
import {
  type OwnSkillFolders,
  projectSkillFolders,
  type SkillFolder,
  userSkillFolders,
} from "./skillFolders";
import { openSkillRecords } from "./skillRecords";

interface SkillNeeds extends OwnSkillFolders {
  dataDir: string;
  known: Pick<KnownProjects, "all">;
  windows: Pick<Windows, "broadcast" | "list" | "send">;
  threads: Pick<Threads, "run">;
  projects: Pick<WindowProjects, "of" | "onBind">;
  reportDamage(what: string): void;
}

/**
 * Lists the skills in some folders. The folders are read when the list is first needed, and again after something in
 * them has changed.
 */
function followFolders(
  folders: SkillFolder[],
  { threads, reportDamage }: Pick<SkillNeeds, "threads" | "reportDamage">,
  changed: () => void,
) {
  let found: Promise<FoundSkill[]> | undefined;
  const forget = () => {
    found = undefined;
  };
  const watch = createPathWatch(
    () => {
      forget();
      changed();
    },
    { depth: 1 },
  );
  return {
    read() {
      found ??= scanSkills(folders, threads, watch.set(folders.map(({ path }) => path)))
        // The skills are listed before every request to a model, which mustn't fail because of an unreadable folder.
        .catch((error: Error) => {
          reportDamage(hostText("skillsNotRead", { reason: error.message }));
          return [];
        });
      return found;
    },
    forget,
    close: () => watch.set([]),
  };
}

export type Skills = Awaited<ReturnType<typeof openSkills>>;

export async function openSkills({
  dataDir,
  known,
  windows,
  projects,
  threads,
  reportDamage,
  ...own
}: SkillNeeds) {
  const records = await openSkillRecords(dataDir, known, reportDamage);
  const tellAll = () => windows.broadcast("skills:updated");
  const userFolders = userSkillFolders(own);
  const ofUser = followFolders(userFolders, { threads, reportDamage }, tellAll);
  const ofProjects = new Map<string, typeof ofUser>();

  function ofProject(project: string) {
    // The user's own skills lie in their home folder. If this folder is also the project, they would be listed twice.
    const folders = projectSkillFolders(project).filter(
      ({ path }) => !userFolders.some((one) => one.path === path),
    );
    const followed =
      ofProjects.get(project) ??
      followFolders(folders, { threads, reportDamage }, () =>
        tellProject(windows, projects, project)("skills:updated"),
      );
    ofProjects.set(project, followed);
    return followed;
  }

  projects.onBind((windowId) => {
    const pages = workingPages(windows);
    for (const [project, followed] of ofProjects)
      if (!pages.some((page) => projects.of(page.windowId)?.folder === project)) {
        ofProjects.delete(project);
        followed.close();
      }
    for (const page of pages) if (page.windowId === windowId) windows.send(page, "skills:updated");
  });

  async function found(project: string | null): Promise<FoundSkill[]> {
    const all = await Promise.all([project ? ofProject(project).read() : [], ofUser.read()]);
    return all.flat().filter(({ source }) => records.sourceEnabled[source as ExternalSkillSource] !== false);
  }

  async function list(project: string | null): Promise<Skill[]> {
    const winners = new Map<string, string>();
    return (await found(project)).flatMap((skill) => {
      if ("message" in skill) return [];
      const shadowedBy = winners.get(skill.name);
      if (!shadowedBy) winners.set(skill.name, skill.filePath);
      return { ...skill, enabled: !records.isOff(skill.baseDir), shadowedBy };
    });
  }

  function rescan(): void {
    for (const followed of [ofUser, ...ofProjects.values()]) followed.forget();
  }

  return {
    records,
    list,
    rescan,
    /**
     * Returns the skill with this name. If several skills have the name, only the first one is ever used, even if it's
     * switched off.
     */
    winner: async (project: string | null, name: string) =>
      (await list(project)).find((skill) => skill.name === name),
    failed: async (project: string | null): Promise<FailedSkill[]> =>
      (await found(project)).filter((skill) => "message" in skill),
    async lockfile(project: string | null): Promise<SkillsLockfile> {
      const skills = new Map<string, SkillsLockfile["skills"][string]>();
      for (const { name, filePath } of await list(project)) {
        const entry = records.lockOf(dirname(filePath));
        if (entry) skills.set(name, { ...skills.get(name), [entry.scope]: entry });
      }
      return { version: 2, skills: Object.fromEntries(skills) };
    },
    /** Called after the host itself has changed a skill. Makes Vantre's windows read their lists of skills again. */
    changed(): void {
      rescan();
      tellAll();
    },
    /**
     * Whether an agent may read this path without asking the user, because it belongs to an installed skill. This
     * doesn't apply to the skills in a project's folder, since they could contain links to any place.
     */
    async isOpenToRead(place: string, { folder }: Project): Promise<boolean> {
      const trusted = (await list(folder)).filter(
        (skill) => isCallableSkill(skill) && !skill.scope.startsWith("project-"),
      );
      const folders = await Promise.all(trusted.map(({ baseDir }) => realpath(baseDir).catch(() => baseDir)));
      return folders.some((folder) => isInside(place, folder));
    },
  };
}
