import { isModelInvocableSkill, type Skill } from "../../contract";
import { rankByWords } from "../agent/tools/rankByWords";
import { readingConsent } from "../agent/tools/readingConsent";
import { type Tool, ToolError } from "../agent/tools/tool";
import type { ToolSource } from "../agent/tools/toolTable";
import type { Skills } from "./openSkills";
import { bundledFiles, readSkillFile } from "./skillFile";

const MOST_FOUND = 10;

/** Instructions are cut after this many characters, so that the model has room left to follow them. */
const LONGEST_BODY = 60_000;

/** Stands for `$ARGUMENTS` when the agent loads a skill itself, since the user has written nothing behind its name. */
const NO_ARGUMENTS = "[what your task is about]";

/**
 * Returns a skill's instructions as the model gets them. When Vantre shows this text to the user, it leaves out the
 * paragraphs that begin with ACTIVE and IMPORTANT.
 */
export async function wrapSkill({ name, baseDir, filePath }: Skill): Promise<string> {
  const [{ body, bodyLine }, files] = await Promise.all([readSkillFile(filePath), bundledFiles(baseDir)]);
  const lines = body.slice(0, LONGEST_BODY).split("\n");
  const shown =
    body.length > LONGEST_BODY
      ? `${lines.join("\n")}\n[Cut here. Read on in ${filePath}, from line ${bodyLine + lines.length - 1}.]`
      : body;
  const others = files.length
    ? ` Read its other files when the instructions call for them: ${files.join(", ")}.`
    : "";
  return `<skill_content name="${name}">
ACTIVE: this skill is loaded. Follow its instructions for the present task.

${shown}

IMPORTANT: The skill is now loaded; don't load it again. Its own files lie in ${baseDir}; all other paths in it count from the project's folder.${others}
</skill_content>`;
}

export function createSkillToolSource(skills: Skills): ToolSource {
  const invoke: Tool = {
    name: "invoke_skill",
    description: "Loads the full instructions of a skill.",
    parameters: { type: "object", properties: { name: { type: "string" } }, required: ["name"] },
    readsOnly: true,
    async prepare({ name }, context) {
      const { folder } = context.project;
      // The agent may have written this skill a moment ago. So if no skill has this name, the skill folders are read
      // again.
      if (!(await skills.winner(folder, name))) skills.rescan();
      const skill = await skills.winner(folder, name);
      if (!skill) throw new ToolError(`There is no skill "${name}".`);
      if (!skill.enabled) throw new ToolError(`The user has switched the skill "${name}" off.`);
      if (skill.disableModelInvocation)
        throw new ToolError(`Only the user can call this skill, by typing /${name}.`);
      return {
        // A skill in the project's folder is read like any other file there: the chat's permission mode decides whether
        // the user is asked.
        consent: skill.scope.startsWith("project-")
          ? await readingConsent("invoke_skill", [skill.filePath], context)
          : undefined,
        run: async () => ({ raw: (await wrapSkill(skill)).replaceAll("$ARGUMENTS", NO_ARGUMENTS) }),
      };
    },
  };
  const search: Tool = {
    name: "skill_search",
    description: "Finds the installed skills that fit a task. Load one with invoke_skill.",
    parameters: {
      type: "object",
      properties: { query: { type: "string", description: "The task in a few words" } },
      required: ["query"],
    },
    readsOnly: true,
    prepare: ({ query }, { project }) => ({
      async run() {
        const best = rankByWords(
          (await skills.list(project.folder)).filter(isModelInvocableSkill),
          query,
        ).slice(0, MOST_FOUND);
        return {
          raw:
            best.map(({ name, description }) => `- ${name}: ${description}`).join("\n") || "No skill fits.",
        };
      },
    }),
  };
  return async ({ project, options }) => {
    if (!(await skills.list(project?.folder ?? null)).some(isModelInvocableSkill)) return [];
    return options?.skillSearch ? [invoke, search] : [invoke];
  };
}
