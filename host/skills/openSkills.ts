/**
 * Skills. This file lists the installed ones: it reads their folders when first asked, and again after a change.
 * `install/` installs and removes them, `registry.ts` searches the marketplace, and `skillTools.ts` offers them to
 * the agent. Nothing in a skill runs by itself, and its `allowed-tools` grant no rights.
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

/** Lists the skills in some folders. The folders are read when the list is first needed, and again after a change. */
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
        // Each request to a model needs the skills, and must not fail because a folder can't be read.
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
    // The user's own folders are left out. If the home folder is opened as a project, their skills would be listed
    // twice.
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
    /** the skill that counts if several have this name, even if it's switched off */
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
    /**
     * Tells the windows to read their lists anew. The host calls this after its own changes; those of others are
     * noticed by watching the folders.
     */
    changed(): void {
      rescan();
      tellAll();
    },
    /**
     * Whether the agent may read a path without asking, because it lies in the folder of an installed skill. A
     * project's skills don't count, since they could be links to anywhere.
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
