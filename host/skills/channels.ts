/*
 * Answers the windows' requests about skills: showing them, switching them on and off, installing,
 * forking, removing and restoring them. A request that alters skill folders runs through `change`,
 * which queues it, turns errors into refusals and calls `skills.changed` whether or not the work
 * succeeded. Removed skills go to the trash, from which an id brings them back or purges them. The
 * installer, the trash and the registry work with the same `records` as the switches here.
 */
import { basename, dirname, join } from "node:path";
import {
  EXTERNAL_SKILL_SOURCES,
  hostText,
  isInstallScope,
  type SkillRefusal,
  type SkillScope,
} from "../../contract";
import { createQueues } from "../async/inOrder";
import type { Caller, RequestHandlers } from "../channels";
import type { FolderPicker } from "../files/folderPicker/folderPicker";
import type { Ending } from "../windows/ending";
import type { WindowProjects } from "../windows/windowProjects";
import { parseSource } from "./install/skillSource";
import { createSkillTrash } from "./install/skillTrash";
import type { Skills } from "./openSkills";
import { createPreviews } from "./previews";
import { createRegistry } from "./registry";
import { refusalOf, SkillError } from "./skillError";
import { bundledFiles, readSkillFile, SKILL_FILE } from "./skillFile";
import { installFolder, type OwnSkillFolders } from "./skillFolders";
import { wrapSkill } from "./skillTools";

/**
 * `skillsChannels` takes the fields declared here by name and gathers the inherited folders in
 * `own`, which decides where installs and forks go.
 */
interface SkillServices extends OwnSkillFolders {
  dataDir: string;
  skills: Skills;
  projects: Pick<WindowProjects, "of">;
  picker: Pick<FolderPicker, "pick">;
  ending: Pick<Ending, "before">;
}

/**
 * Vantre's window sends the name or path of the skill that it wants to show or remove. This is looked up in the list of
 * skills, so no other files can be shown or removed.
 */
export function skillsChannels({ dataDir, skills, projects, picker, ending, ...own }: SkillServices) {
  const { records } = skills;
  const trash = createSkillTrash(dataDir, records);
  const registry = createRegistry(dataDir, records);
  const previews = createPreviews();
  // All work is queued under the one key "", so a purge of the trash also waits for the installs
  // and removals before it. It doesn't go through `change`, so it doesn't call `skills.changed`.
  const inOrder = createQueues();
  ending.before(previews.close);

  const projectOf = (caller: Caller) => projects.of(caller.windowId)?.folder ?? null;
  const notInstalled = () => new SkillError("NOT_INSTALLED", hostText("skillNotInstalled"));

  /** Runs changes of the skills' folders one after another. */
  const change = <Answer>(work: () => Promise<Answer>): Promise<Answer | SkillRefusal> =>
    inOrder("", () => work().catch(refusalOf).finally(skills.changed));

  /** the skill of this name and scope; without a scope, the one that the agent would get */
  const find = async (caller: Caller, name: string, scope?: SkillScope) =>
    (await skills.list(projectOf(caller))).find(
      (one) => one.name === name && (!scope || one.scope === scope),
    );
  // Inside `change` the error becomes a refusal in the answer. `skill:toggle` runs outside it, so
  // there the request itself rejects.
  async function listed(...wanted: Parameters<typeof find>) {
    const skill = await find(...wanted);
    if (!skill) throw notInstalled();
    return skill;
  }

  // Moves the whole folder that holds the skill's file and returns the id for restoring it. It
  // needs just the path and the scope, so it also takes skills from the list of failed ones.
  function discard({ filePath, scope }: { filePath: string; scope: SkillScope }): Promise<string> {
    if (scope === "bundled") throw new SkillError("BUNDLED_REFUSED", "Built-in skills can't be uninstalled.");
    return trash.put(dirname(filePath));
  }

  const requests = {
    "skill:reload": (caller) => {
      skills.rescan();
      return skills.list(projectOf(caller));
    },
    "skill:get": async (caller, { name, scope }) => {
      const skill = await find(caller, name, scope);
      if (!skill) return null;
      return {
        body: (await readSkillFile(skill.filePath)).body,
        bundledFiles: await bundledFiles(skill.baseDir),
      };
    },
    "skill:invoke": (caller, { name, project }) =>
      skills
        .winner(project ?? projectOf(caller), name)
        .then(async (skill) => {
          if (!skill) throw notInstalled();
          if (!skill.enabled) throw new Error(hostText("skillOff"));
          return { skillContent: { version: skill.version }, wrappedBlock: await wrapSkill(skill) };
        })
        .catch(refusalOf),
    "skill:toggle": async (caller, { name, scope, enabled }) => {
      // The switch belongs to the folder and not to the name, so skills of the same name in two
      // scopes are switched separately.
      const { baseDir } = await listed(caller, name, scope);
      records.switch(baseDir, enabled);
      await records.save().finally(skills.changed);
    },
    "skill:set-source-enabled": async (_caller, { sourceEnabled }) => {
      // Goes through the known sources, so unknown names in the request are dropped, and a source
      // is off only if it's exactly false. With sources a and b, a request of `{ a: false }`
      // stores a as false and b as true.
      records.sourceEnabled = Object.fromEntries(
        EXTERNAL_SKILL_SOURCES.map((source) => [source, sourceEnabled[source] !== false]),
      );
      // The new value is already in `records` when the save begins, so `skills.changed` has to run
      // even if the save fails.
      await records.save().finally(skills.changed);
    },

    "skill:parse-source": (_caller, { input }) => ({ source: parseSource(input) }),
    "skill:choose-folder": (caller) => picker.pick(caller),
    "skill:install": (caller, { source, scope, force }) => {
      // Read before the work is queued. If the window moves to another project while earlier
      // changes run, the skill still goes into the project it was requested for.
      const project = projectOf(caller);
      return change(async () => {
        if (!isInstallScope(scope)) throw new Error(`Skills can't be installed into "${scope}".`);
        const { installSkill } = await import("./install/installSkill");
        const answer = await installSkill(
          { source, scope, force, into: await installFolder(scope, project, own) },
          records,
          trash,
        );
        // Happens after each answer that the installer returns, but not if it throws.
        if (source.kind === "registry") registry.forgetCommit(source.ownerRepo);
        return answer;
      });
    },
    "skill:fork-to-user": (caller, { name }) =>
      change(async () => {
        // The scope is needed because a user's skill of the same name may be in the list too, and
        // that one must not be the source.
        const source = { kind: "local", path: (await listed(caller, name, "bundled")).baseDir } as const;
        const target = join(own.skillsDir, name);
        const { installSkill } = await import("./install/installSkill");
        // The copy's source isn't recorded. Otherwise a second fork would count as an update and replace the copy
        // without asking.
        const answer = await installSkill(
          { source, scope: "user-vantre", into: own.skillsDir },
          { ...records, lockOf: () => undefined, setLock: () => {}, save: async () => {} },
          trash,
        );
        // `force` isn't passed, so a folder that's already there is kept and the installer answers
        // without `ok`. The user then reads which folder is in the way.
        if (!("ok" in answer)) throw new Error(hostText("skillExists", { folder: target }));
        return { filePath: join(target, SKILL_FILE) };
      }),
    "skill:uninstall": (caller, { name, scope }) =>
      change(async () => ({ trashId: await discard(await listed(caller, name, scope)) })),
    "skill:delete": (caller, { name }) =>
      change(async () => {
        // Without a scope, this removes the skill that the agent would get. It goes to the trash
        // as with `skill:uninstall`, but the window isn't told the id.
        await discard(await listed(caller, name));
        return { ok: true as const };
      }),
    "skill:uninstall-failed": (caller, { filePath }) =>
      change(async () => {
        // The path from the window is only compared with those of the failed skills. What gets
        // moved is the entry found in that list.
        const failed = (await skills.failed(projectOf(caller))).find((one) => one.filePath === filePath);
        if (!failed) throw notInstalled();
        await discard(failed);
        // The name is taken from the folder: for `skills/plan/SKILL.md` it's `plan`.
        return { name: basename(dirname(filePath)) };
      }),
    "skill:restore-uninstalled": (_caller, { trashId }) =>
      change(async () => ({ name: await trash.restore(trashId) })),
    "skill:purge-trash": (_caller, { trashId }) => inOrder("", () => trash.purge(trashId)),

    "skill:search-registry": (_caller, { query, limit }) => registry.search(query, limit ?? undefined),
    "skill:get-readme-preview": (_caller, { ownerRepo, slug, ref }) =>
      previews.read(ownerRepo, slug, ref ?? undefined).then((markdown) => ({ markdown }), refusalOf),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
